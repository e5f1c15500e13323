/** Under these ids the plug-in of the Feishu channel can be installed, the one of today first. */
export const feishuPluginIds = ["feishu-brantlix-plugin", "brantlix-lark"] as const

/** Stay allowed whenever they are, and become so when their channel is configured. */
export const keptChannelPlugins: readonly string[] = ["discord", "qqbot", "whatsapp"]

/** No plug-ins, but the gateway has to be allowed to use them. */
export const builtInChannels: readonly string[] = [
  "telegram",
  "slack",
  "signal",
  "imessage",
  "matrix",
  "line",
  "msteams",
  "googlechat",
  "mattermost",
]

/** Serve the provider of the same id, though their manifests don't say so. */
export const providerBoundPlugins: readonly string[] = [
  "alibaba",
  "deepgram",
  "elevenlabs",
  "groq",
  "microsoft",
  "phone-control",
  "runway",
  "talk-voice",
  "voyage",
]

/** Belong into every list of allowed plug-ins. */
export const alwaysAllowedPlugins: readonly string[] = ["browser", "acpx", "memory-core"]
