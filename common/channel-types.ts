const gatewayWeChat = "brantlix-weixin"

/** Returns the application's name for one of the gateway's messaging channels. Only WeChat's name differs. */
export const toChannelType = (gatewayChannelId: string) =>
  gatewayChannelId === gatewayWeChat ? "wechat" : gatewayChannelId

export const toGatewayChannelId = (channelType: string) =>
  channelType === "wechat" ? gatewayWeChat : channelType

export const isWeChatChannel = (channel: string) => toChannelType(channel) === "wechat"

export type ChannelLoginStep = "qr" | "success" | "error"

/** Returns the event that reports one step of a login by QR code. */
export const channelEventName = (channel: string, step: ChannelLoginStep) =>
  `channel:${toChannelType(channel)}-${step}` as const

export const defaultAccountId = "default"
const maxLength = 64
const accepted = /^[a-z0-9][a-z0-9_-]{0,63}$/i
const reserved = new Set(["__proto__", "prototype", "constructor"])

/**
 * Converts a text to an account id that is safe as a key of the configuration and in file names. Returns `fallback` if
 * nothing is left of it, or only a name such as "constructor", which every object has.
 */
export function normalizeAccountId(text: string | undefined, fallback = defaultAccountId): string {
  const trimmed = text?.trim() ?? ""
  const lower = trimmed.toLowerCase()
  const id = accepted.test(trimmed)
    ? lower
    : lower
        .replace(/[^a-z0-9_-]+/g, "-")
        .replace(/^-+|-+$/g, "")
        .slice(0, maxLength)
  return !id || reserved.has(id) ? fallback : id
}

export function isCanonicalAccountId(text: string): boolean {
  const trimmed = text.trim()
  return trimmed !== "" && normalizeAccountId(trimmed, "") === trimmed
}
