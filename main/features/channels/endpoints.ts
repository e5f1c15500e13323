import { envSetting } from "../../core/env-setting.ts"

/** The messengers' services. The gateway reads the first four variables too, so that both speak with the same. */
const endpoints = {
  telegram: { address: "https://api.telegram.org", variable: "BRANTLIX_TELEGRAM_URL" },
  discord: { address: "https://discord.com/api", variable: "BRANTLIX_DISCORD_URL" },
  feishu: { address: "https://open.feishu.cn", variable: "BRANTLIX_FEISHU_URL" },
  /** The same service outside China. */
  lark: { address: "https://open.larksuite.com", variable: "BRANTLIX_LARK_URL" },
  /** There is none yet, and WeChat can't be connected until then. */
  wechat: { address: "", variable: "TESSRO_WECHAT_URL" },
} as const

export function endpoint(name: keyof typeof endpoints): string {
  const { address, variable } = endpoints[name]
  return envSetting(variable, address)
}
