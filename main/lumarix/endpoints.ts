import { envSetting } from "../core/env-setting.ts"

/** The settings of the LumarixAI platform, each with the environment variable that overrides it. */
const settings = {
  /** The platform's base URL. Without it, no request is ever sent. */
  baseUrl: { value: "", variable: "TESSRO_LUMARIX_BASE_URL" },
  wechatLoginScript: { value: "", variable: "TESSRO_WECHAT_LOGIN_SCRIPT" },
  /** The URL of an image with the bank details. */
  transferImage: { value: "", variable: "TESSRO_LUMARIX_TRANSFER_IMAGE" },
  /** The offset of the platform's clock, such as "+08:00". Empty if it is the same as this computer's. */
  utcOffset: { value: "", variable: "TESSRO_LUMARIX_UTC_OFFSET" },
  /** The model catalogue is at this path of the platform, or at a URL of its own. */
  catalogPath: {
    value: "/system/dict/data/type/sys_openai_chat_model",
    variable: "TESSRO_LUMARIX_MODEL_CATALOG_PATH",
  },
  catalogUrl: { value: "", variable: "TESSRO_LUMARIX_MODEL_CATALOG_URL" },
} as const

export function platformSetting(name: keyof typeof settings): string {
  const { value, variable } = settings[name]
  return envSetting(variable, value)
}

/** Whether this version knows the platform's URL. */
export const hasPlatformUrl = () => platformSetting("baseUrl") !== ""
