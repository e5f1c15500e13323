import { envSetting } from "../../core/env-setting.ts"

/**
 * The base URLs of the messengers' services. The gateway reads the first four environment variables as well, so that
 * both use the same service.
 */
const endpoints = {
  telegram: { address: "https://api.telegram.org", variable: "BRANTLIX_TELEGRAM_URL" },
  discord: { address: "https://discord.com/api", variable: "BRANTLIX_DISCORD_URL" },
  feishu: { address: "https://open.feishu.cn", variable: "BRANTLIX_FEISHU_URL" },
  /** Feishu's service outside China. */
  lark: { address: "https://open.larksuite.com", variable: "BRANTLIX_LARK_URL" },
  /** Empty, since there is no service yet. Without a URL, WeChat can't be connected. */
  wechat: { address: "", variable: "TESSRO_WECHAT_URL" },
} as const

export function endpoint(name: keyof typeof endpoints): string {
  const { address, variable } = endpoints[name]
  return envSetting(variable, address)
}
