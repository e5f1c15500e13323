/** The ids under which the Feishu channel's plug-in can be installed, the current one first. */
export const feishuPluginIds = ["feishu-brantlix-plugin", "brantlix-lark"] as const

/** These plug-ins stay on the allowlist once they are on it, and are added when their channel is configured. */
export const keptChannelPlugins: readonly string[] = ["discord", "qqbot", "whatsapp"]

/**
 * Channels that need no plug-in. The allowlist names them nevertheless, if they are configured. Tessro's own gateway
 * supports only Telegram of them.
 */
export const channelsWithoutPlugin: readonly string[] = [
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

/**
 * Plug-ins that serve the provider of the same id, though their manifests may not say so. The list only matters for a
 * gateway that ships them: Tessro's own has `groq` alone, whose manifest says it.
 */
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
