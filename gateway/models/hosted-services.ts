/** Those that the application offers by name. They answer in JSON: a web page comes from somebody on the way there. */
const hosts = new Set([
  "api.anthropic.com",
  "api.openai.com",
  "generativelanguage.googleapis.com",
  "openrouter.ai",
  "ark.cn-beijing.volces.com",
  "api.moonshot.cn",
  "api.moonshot.ai",
  "api.siliconflow.cn",
  "api.deepseek.com",
  "api.minimax.io",
  "api.minimaxi.com",
  "dashscope.aliyuncs.com",
])

export const isHosted = (address: string) => hosts.has(URL.parse(address)?.hostname ?? "")
