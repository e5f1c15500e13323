import { siDiscord, siQq, siTelegram, siWechat, siWhatsapp } from "simple-icons"

/** The messengers' own signs, in one colour. */
const signs: Partial<Record<string, string>> = {
  telegram: siTelegram.path,
  discord: siDiscord.path,
  whatsapp: siWhatsapp.path,
  wechat: siWechat.path,
  qqbot: siQq.path,
  dingtalk:
    "M2.6 1.8c4.4 2.9 10.6 4.7 16.2 6.6 2.7.9 3.7 2.1 3 4.1-.6 1.5-1.5 3-2.5 4.6h2.6L12.9 23.4l1.9-5.6h-2.6l1.2-2.7c-2.4.5-4.9.2-7-1.9 2.1.2 4 .1 5.8-.4-3.8.1-7.6-.7-9.1-4.4 2.6.9 5.5 1.5 8.5 1.8C7.7 8.9 2.9 7.2 2.6 1.8z",
  feishu:
    "M5.6 3h7.3c.5 0 .9.2 1.2.6 1.5 1.7 2.5 3.6 3.1 5.7-2 .7-3.6 1.9-4.9 3.6C10.7 9.3 8.7 5.9 5.6 3zM1.2 8.3c0-.6.7-.9 1.1-.5 3.4 3.4 7 5.7 10.7 6.9 2.1-3.6 5.3-5.3 9.8-3.9-1.4 1.4-2.1 3.3-3.1 5.2-1.9 3.5-4.8 5.2-8.6 5.2-3.5 0-6.7-1.1-9.4-3-.3-.2-.5-.6-.5-1z",
  wecom:
    "M13.06 17.42A9.2 7.6 0 1 1 19.29 11.39 5.3 5.3 0 0 0 13.06 17.42zM3.6 14.2l4.7 2.7-5.6 2.6zM16.75 14.05a1.55 1.55 0 1 0 3.1 0 1.55 1.55 0 1 0-3.1 0zM19.3 16.6a1.55 1.55 0 1 0 3.1 0 1.55 1.55 0 1 0-3.1 0zM16.75 19.15a1.55 1.55 0 1 0 3.1 0 1.55 1.55 0 1 0-3.1 0zM14.2 16.6a1.55 1.55 0 1 0 3.1 0 1.55 1.55 0 1 0-3.1 0z",
}

const emojis: Partial<Record<string, string>> = {
  signal: "🔒",
  imessage: "💬",
  matrix: "🔗",
  line: "🟢",
  msteams: "👔",
  googlechat: "💭",
  mattermost: "💠",
}

/** Stands before the channel's name. */
export function ChannelIcon({ channelType, size = 13 }: { channelType: string; size?: number }) {
  const sign = signs[channelType]
  if (!sign) {
    return (
      <span aria-hidden className="shrink-0 leading-none grayscale" style={{ fontSize: size - 1 }}>
        {emojis[channelType] ?? "💬"}
      </span>
    )
  }
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} fill="currentColor" aria-hidden className="shrink-0">
      <path d={sign} />
    </svg>
  )
}
