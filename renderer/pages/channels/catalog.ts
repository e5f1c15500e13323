import { siDiscord, siQq, siTelegram, siWechat, siWhatsapp } from "simple-icons"
import { dingtalk, feishu, wecom } from "./drawn-icons.ts"

/** A field of the form for a messenger's account. */
export interface ChannelConfigField {
  key: string
  isSecret?: true
  required?: true
  hasHint?: true
  /** An environment variable from which the gateway can read the value as well. */
  envVar?: string
  /** The translation key of the field's texts, if several messengers share them. */
  texts?: "toolUsers"
}

interface ChannelMeta {
  name: string
  /** An emoji, or the path of the messenger's logo in one colour. */
  icon: string | { path: string }
  connectionType: "token" | "qr" | "webhook"
  /** Set if a plug-in of the gateway serves the messenger. */
  isPlugin?: true
  configFields: ChannelConfigField[]
  /** The number of steps in the instructions that the form shows. */
  steps: number
  /** Whether the page for scheduled tasks offers the messenger for their results. */
  canReport: boolean
  /** Set if the messenger isn't offered, and shows only if the configuration contains it. */
  isHidden?: true
}

const text = (key: string, extra?: Partial<ChannelConfigField>): ChannelConfigField => ({
  key,
  required: true,
  ...extra,
})
const secret = (key: string, envVar?: string) => text(key, { isSecret: true, ...(envVar && { envVar }) })

/** The field for bots that anybody may write to: only the users in it can make the agent use tools. */
const toolUsers: ChannelConfigField = { key: "allowedUsers", hasHint: true, texts: "toolUsers" }

/** Describes each messenger. Its texts are in `channels:meta.<type>`. */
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

/** Returns the messengers that are offered, in the order shown. */
export const getPrimaryChannelTypes = (): readonly ChannelType[] => offered
