import { envSetting } from "../core/env-setting.ts"

/** The base URLs of the vendors' services, each with the environment variable that overrides it. */
const endpoints = {
  anthropic: { url: "https://api.anthropic.com", variable: "TESSRO_ANTHROPIC_URL" },
  openai: { url: "https://api.openai.com/v1", variable: "TESSRO_OPENAI_URL" },
  openaiSignIn: { url: "https://auth.openai.com", variable: "TESSRO_OPENAI_SIGN_IN_URL" },
  google: { url: "https://generativelanguage.googleapis.com/v1beta", variable: "TESSRO_GOOGLE_URL" },
  openrouter: { url: "https://openrouter.ai/api/v1", variable: "TESSRO_OPENROUTER_URL" },
  ark: { url: "https://ark.cn-beijing.volces.com/api/v3", variable: "TESSRO_ARK_URL" },
  arkCoding: {
    url: "https://ark.cn-beijing.volces.com/api/coding/v3",
    variable: "TESSRO_ARK_CODING_URL",
  },
  moonshot: { url: "https://api.moonshot.cn/v1", variable: "TESSRO_MOONSHOT_URL" },
  "moonshot-global": { url: "https://api.moonshot.ai/v1", variable: "TESSRO_MOONSHOT_GLOBAL_URL" },
  siliconflow: { url: "https://api.siliconflow.cn/v1", variable: "TESSRO_SILICONFLOW_URL" },
  deepseek: { url: "https://api.deepseek.com/v1", variable: "TESSRO_DEEPSEEK_URL" },
  /** MiniMax's models and its sign-in share a base URL. */
  "minimax-portal": { url: "https://api.minimax.io", variable: "TESSRO_MINIMAX_URL" },
  "minimax-portal-cn": { url: "https://api.minimaxi.com", variable: "TESSRO_MINIMAX_CN_URL" },
  modelstudio: {
    url: "https://dashscope.aliyuncs.com/compatible-mode/v1",
    variable: "TESSRO_MODELSTUDIO_URL",
  },
  ollama: { url: "http://127.0.0.1:11434/v1", variable: "TESSRO_OLLAMA_URL" },
} as const

export function vendorUrl(name: keyof typeof endpoints): string {
  const { url, variable } = endpoints[name]
  return envSetting(variable, url)
}

/**
 * OAuth client ids, which a vendor gives to a registered application. Tessro isn't registered with any vendor yet, so
 * these sign-ins don't work without the environment variables.
 */
const clientIds = {
  openai: { id: "", variable: "TESSRO_OPENAI_CLIENT_ID" },
  minimax: { id: "", variable: "TESSRO_MINIMAX_CLIENT_ID" },
} as const

export function oauthClientId(name: keyof typeof clientIds): string {
  const { id, variable } = clientIds[name]
  return envSetting(variable, id)
}
