import { siDiscord, siQq, siTelegram, siWechat, siWhatsapp } from "simple-icons"
import { dingtalk, feishu, wecom } from "./drawn-icons.ts"

/** A value that the form asks for. */
export interface ChannelConfigField {
  key: string
  isSecret?: true
  required?: true
  hasHint?: true
  /** The gateway takes the value from this variable too. */
  envVar?: string
  /** Where its texts stand, when other messengers have the same field. */
  texts?: "toolUsers"
}

interface ChannelMeta {
  name: string
  /** An emoji, or the messenger's own sign in one colour. */
  icon: string | { path: string }
  connectionType: "token" | "qr" | "webhook"
  /** A plug-in of the gateway serves it. */
  isPlugin?: true
  configFields: ChannelConfigField[]
  /** How many steps lead to a connection. */
  steps: number
  /** It can write to somebody of itself: the result of a task can go there. */
  canReport: boolean
  /** Known when somebody has configured it, but not offered. */
  isHidden?: true
}

const text = (key: string, extra?: Partial<ChannelConfigField>): ChannelConfigField => ({
  key,
  required: true,
  ...extra,
})
const secret = (key: string, envVar?: string) => text(key, { isSecret: true, ...(envVar && { envVar }) })

/** Anybody may write to these bots, but only who stands here can make the agent use tools. */
const toolUsers: ChannelConfigField = { key: "allowedUsers", hasHint: true, texts: "toolUsers" }

/** What the pages know of each messenger. Its texts are `channels:meta.<type>`. */
const channelMeta = {
  telegram: {
    name: "Telegram",
    icon: siTelegram,
    connectionType: "token",
    steps: 5,
    canReport: true,
    configFields: [secret("botToken", "TELEGRAM_BOT_TOKEN"), text("allowedUsers", { hasHint: true })],
  },
  discord: {
    name: "Discord",
    icon: siDiscord,
    connectionType: "token",
    steps: 6,
    canReport: false,
    configFields: [
      secret("token", "DISCORD_BOT_TOKEN"),
      text("guildId", { hasHint: true }),
      { key: "channelId", hasHint: true },
      toolUsers,
    ],
  },
  whatsapp: {
    name: "WhatsApp",
    icon: siWhatsapp,
    connectionType: "qr",
    steps: 4,
    canReport: false,
    configFields: [],
  },
  wechat: {
    name: "WeChat",
    icon: siWechat,
    connectionType: "qr",
    isPlugin: true,
    steps: 4,
    canReport: true,
    configFields: [],
  },
  dingtalk: {
    name: "DingTalk",
    icon: dingtalk,
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    canReport: false,
    configFields: [text("clientId"), secret("clientSecret"), toolUsers],
  },
  feishu: {
    name: "Feishu / Lark",
    icon: feishu,
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    canReport: true,
    configFields: [
      text("appId", { envVar: "FEISHU_APP_ID" }),
      secret("appSecret", "FEISHU_APP_SECRET"),
      toolUsers,
    ],
  },
  wecom: {
    name: "WeCom",
    icon: wecom,
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    canReport: true,
    configFields: [text("botId"), secret("secret"), toolUsers],
  },
  qqbot: {
    name: "QQ Bot",
    icon: siQq,
    connectionType: "token",
    steps: 3,
    canReport: true,
    configFields: [text("appId"), secret("clientSecret"), toolUsers],
  },
  signal: {
    name: "Signal",
    icon: "🔒",
    connectionType: "token",
    steps: 3,
    canReport: false,
    isHidden: true,
    configFields: [text("phoneNumber")],
  },
  imessage: {
    name: "iMessage",
    icon: "💬",
    connectionType: "token",
    steps: 3,
    canReport: false,
    isHidden: true,
    configFields: [text("serverUrl"), secret("password")],
  },
  matrix: {
    name: "Matrix",
    icon: "🔗",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    canReport: false,
    isHidden: true,
    configFields: [text("homeserver"), secret("accessToken")],
  },
  line: {
    name: "LINE",
    icon: "🟢",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    canReport: false,
    isHidden: true,
    configFields: [
      secret("channelAccessToken", "LINE_CHANNEL_ACCESS_TOKEN"),
      secret("channelSecret", "LINE_CHANNEL_SECRET"),
    ],
  },
  msteams: {
    name: "Microsoft Teams",
    icon: "👔",
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    canReport: false,
    isHidden: true,
    configFields: [
      text("appId", { envVar: "MSTEAMS_APP_ID" }),
      secret("appPassword", "MSTEAMS_APP_PASSWORD"),
    ],
  },
  googlechat: {
    name: "Google Chat",
    icon: "💭",
    connectionType: "webhook",
    steps: 4,
    canReport: false,
    isHidden: true,
    configFields: [text("serviceAccountKey")],
  },
  mattermost: {
    name: "Mattermost",
    icon: "💠",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    canReport: false,
    isHidden: true,
    configFields: [text("serverUrl"), secret("botToken")],
  },
} satisfies Record<string, ChannelMeta>

export type ChannelType = keyof typeof channelMeta

export const isKnownChannel = (channelType: string): channelType is ChannelType =>
  Object.hasOwn(channelMeta, channelType)

export const metaOf = (channelType: ChannelType): ChannelMeta => channelMeta[channelType]

const offered = (Object.keys(channelMeta) as ChannelType[]).filter(type => !metaOf(type).isHidden)

/** The messengers that are offered, in this order. */
export const getPrimaryChannelTypes = (): readonly ChannelType[] => offered
