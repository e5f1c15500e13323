import { envSetting } from "../core/env-setting.ts"

/** The base URLs of the vendors' services, each with the environment variable that overrides it. */
const endpoints = {
  anthropic: { address: "https://api.anthropic.com", variable: "TESSRO_ANTHROPIC_URL" },
  openai: { address: "https://api.openai.com/v1", variable: "TESSRO_OPENAI_URL" },
  openaiSignIn: { address: "https://auth.openai.com", variable: "TESSRO_OPENAI_SIGN_IN_URL" },
  google: { address: "https://generativelanguage.googleapis.com/v1beta", variable: "TESSRO_GOOGLE_URL" },
  openrouter: { address: "https://openrouter.ai/api/v1", variable: "TESSRO_OPENROUTER_URL" },
  ark: { address: "https://ark.cn-beijing.volces.com/api/v3", variable: "TESSRO_ARK_URL" },
  arkCoding: {
    address: "https://ark.cn-beijing.volces.com/api/coding/v3",
    variable: "TESSRO_ARK_CODING_URL",
  },
  moonshot: { address: "https://api.moonshot.cn/v1", variable: "TESSRO_MOONSHOT_URL" },
  "moonshot-global": { address: "https://api.moonshot.ai/v1", variable: "TESSRO_MOONSHOT_GLOBAL_URL" },
  siliconflow: { address: "https://api.siliconflow.cn/v1", variable: "TESSRO_SILICONFLOW_URL" },
  deepseek: { address: "https://api.deepseek.com/v1", variable: "TESSRO_DEEPSEEK_URL" },
  /** MiniMax's models and its sign-in share a base URL. */
  "minimax-portal": { address: "https://api.minimax.io", variable: "TESSRO_MINIMAX_URL" },
  "minimax-portal-cn": { address: "https://api.minimaxi.com", variable: "TESSRO_MINIMAX_CN_URL" },
  modelstudio: {
    address: "https://dashscope.aliyuncs.com/compatible-mode/v1",
    variable: "TESSRO_MODELSTUDIO_URL",
  },
  ollama: { address: "http://127.0.0.1:11434/v1", variable: "TESSRO_OLLAMA_URL" },
} as const

export function endpoint(name: keyof typeof endpoints): string {
  const { address, variable } = endpoints[name]
  return envSetting(variable, address)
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
