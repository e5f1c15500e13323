/** The ids under which the Feishu channel's plug-in can be installed, the current one first. */
export const feishuPluginIds = ["feishu-brantlix-plugin", "brantlix-lark"] as const

/** These plug-ins stay on the allowlist once they are on it, and are added when their channel is configured. */
export const keptChannelPlugins: readonly string[] = ["discord", "qqbot", "whatsapp"]

/** These channels are part of the gateway and no plug-ins, but the allowlist names them, too. */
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

/** These plug-ins serve the provider of the same id, though their manifests don't say so. */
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

/** These plug-ins belong on every allowlist. */
export const alwaysAllowedPlugins: readonly string[] = ["browser", "acpx", "memory-core"]
