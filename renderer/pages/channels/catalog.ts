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
  /** Set if the field lets people use tools, and its own texts don't say so. */
  allowsTools?: true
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
  isDeliveryChannel: boolean
  /** Set if the messenger isn't offered, and shows only if the configuration contains it. */
  isHidden?: true
}

const requiredField = (key: string, extra?: Partial<ChannelConfigField>): ChannelConfigField => ({
  key,
  required: true,
  ...extra,
})
const secretField = (key: string, envVar?: string) =>
  requiredField(key, { isSecret: true, ...(envVar && { envVar }) })

/** The field for bots that anybody may write to: only the users in it can make the agent use tools. */
const toolUsers: ChannelConfigField = { key: "allowedUsers", hasHint: true, texts: "toolUsers" }

/** Describes each messenger. Its texts are in `channels:meta.<type>`. */
const channelMeta = {
  telegram: {
    name: "Telegram",
    icon: siTelegram,
    connectionType: "token",
    steps: 5,
    isDeliveryChannel: true,
    configFields: [
      secretField("botToken", "TELEGRAM_BOT_TOKEN"),
      requiredField("allowedUsers", { hasHint: true, allowsTools: true }),
    ],
  },
  discord: {
    name: "Discord",
    icon: siDiscord,
    connectionType: "token",
    steps: 6,
    isDeliveryChannel: false,
    configFields: [
      secretField("token", "DISCORD_BOT_TOKEN"),
      requiredField("guildId", { hasHint: true }),
      { key: "channelId", hasHint: true },
      toolUsers,
    ],
  },
  whatsapp: {
    name: "WhatsApp",
    icon: siWhatsapp,
    connectionType: "qr",
    steps: 4,
    isDeliveryChannel: false,
    configFields: [],
  },
  wechat: {
    name: "WeChat",
    icon: siWechat,
    connectionType: "qr",
    isPlugin: true,
    steps: 4,
    isDeliveryChannel: true,
    configFields: [],
  },
  dingtalk: {
    name: "DingTalk",
    icon: dingtalk,
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    isDeliveryChannel: false,
    configFields: [requiredField("clientId"), secretField("clientSecret"), toolUsers],
  },
  feishu: {
    name: "Feishu / Lark",
    icon: feishu,
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    isDeliveryChannel: true,
    configFields: [
      requiredField("appId", { envVar: "FEISHU_APP_ID" }),
      secretField("appSecret", "FEISHU_APP_SECRET"),
      toolUsers,
    ],
  },
  wecom: {
    name: "WeCom",
    icon: wecom,
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    isDeliveryChannel: true,
    configFields: [requiredField("botId"), secretField("secret"), toolUsers],
  },
  qqbot: {
    name: "QQ Bot",
    icon: siQq,
    connectionType: "token",
    steps: 3,
    isDeliveryChannel: true,
    configFields: [requiredField("appId"), secretField("clientSecret"), toolUsers],
  },
  signal: {
    name: "Signal",
    icon: "🔒",
    connectionType: "token",
    steps: 3,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [requiredField("phoneNumber")],
  },
  imessage: {
    name: "iMessage",
    icon: "💬",
    connectionType: "token",
    steps: 3,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [requiredField("serverUrl"), secretField("password")],
  },
  matrix: {
    name: "Matrix",
    icon: "🔗",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [requiredField("homeserver"), secretField("accessToken")],
  },
  line: {
    name: "LINE",
    icon: "🟢",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [
      secretField("channelAccessToken", "LINE_CHANNEL_ACCESS_TOKEN"),
      secretField("channelSecret", "LINE_CHANNEL_SECRET"),
    ],
  },
  msteams: {
    name: "Microsoft Teams",
    icon: "👔",
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [
      requiredField("appId", { envVar: "MSTEAMS_APP_ID" }),
      secretField("appPassword", "MSTEAMS_APP_PASSWORD"),
    ],
  },
  googlechat: {
    name: "Google Chat",
    icon: "💭",
    connectionType: "webhook",
    steps: 4,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [requiredField("serviceAccountKey")],
  },
  mattermost: {
    name: "Mattermost",
    icon: "💠",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    isDeliveryChannel: false,
    isHidden: true,
    configFields: [requiredField("serverUrl"), secretField("botToken")],
  },
} satisfies Record<string, ChannelMeta>

export type ChannelType = keyof typeof channelMeta

export const isKnownChannel = (channelType: string): channelType is ChannelType =>
  Object.hasOwn(channelMeta, channelType)

export const metaOf = (channelType: ChannelType): ChannelMeta => channelMeta[channelType]

const offered = (Object.keys(channelMeta) as ChannelType[]).filter(type => !metaOf(type).isHidden)

/** Returns the messengers that are offered, in the order shown. */
export const getPrimaryChannelTypes = (): readonly ChannelType[] => offered
