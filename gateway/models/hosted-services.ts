/**
 * The hosts of the providers that the application offers by name. They respond in JSON, so a web page comes from
 * something in between, such as a firewall.
 */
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
