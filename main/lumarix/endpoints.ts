import { envSetting } from "../core/env-setting.ts"

/** What is to be known of LumarixAI, each with the environment variable that sets it. */
const settings = {
  /** The platform itself. Without it nothing is ever asked. */
  baseUrl: { value: "", variable: "TESSRO_LUMARIX_BASE_URL" },
  wechatLoginScript: { value: "", variable: "TESSRO_WECHAT_LOGIN_SCRIPT" },
  /** A picture with the bank details. */
  transferImage: { value: "", variable: "TESSRO_LUMARIX_TRANSFER_IMAGE" },
  /** That of the platform's clock, as "+08:00"; empty when it is this computer's. */
  utcOffset: { value: "", variable: "TESSRO_LUMARIX_UTC_OFFSET" },
  /** The models lie at a path of the platform, or at an address of their own. */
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

/** Whether this version knows where the platform is. */
export const hasPlatformAddress = () => platformSetting("baseUrl") !== ""
