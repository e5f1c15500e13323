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
  connectionType: "token" | "qr" | "webhook"
  /** A plug-in of the gateway serves it. */
  isPlugin?: true
  configFields: ChannelConfigField[]
  /** How many steps lead to a connection. */
  steps: number
}

const text = (key: string, extra?: Partial<ChannelConfigField>): ChannelConfigField => ({
  key,
  required: true,
  ...extra,
})
const secret = (key: string, envVar?: string) => text(key, { isSecret: true, ...(envVar && { envVar }) })

/** Anybody may write to these bots, but only who stands here can make the agent use tools. */
const toolUsers: ChannelConfigField = { key: "allowedUsers", hasHint: true, texts: "toolUsers" }

/** How each messenger is connected. Its texts are `channels:meta.<type>`. */
const channelMeta = {
  telegram: {
    name: "Telegram",
    connectionType: "token",
    steps: 5,
    configFields: [secret("botToken", "TELEGRAM_BOT_TOKEN"), text("allowedUsers", { hasHint: true })],
  },
  discord: {
    name: "Discord",
    connectionType: "token",
    steps: 6,
    configFields: [
      secret("token", "DISCORD_BOT_TOKEN"),
      text("guildId", { hasHint: true }),
      { key: "channelId", hasHint: true },
      toolUsers,
    ],
  },
  whatsapp: {
    name: "WhatsApp",
    connectionType: "qr",
    steps: 4,
    configFields: [],
  },
  wechat: {
    name: "WeChat",
    connectionType: "qr",
    isPlugin: true,
    steps: 4,
    configFields: [],
  },
  dingtalk: {
    name: "DingTalk",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    configFields: [text("clientId"), secret("clientSecret"), toolUsers],
  },
  feishu: {
    name: "Feishu / Lark",
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    configFields: [
      text("appId", { envVar: "FEISHU_APP_ID" }),
      secret("appSecret", "FEISHU_APP_SECRET"),
      toolUsers,
    ],
  },
  wecom: {
    name: "WeCom",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    configFields: [text("botId"), secret("secret"), toolUsers],
  },
  qqbot: {
    name: "QQ Bot",
    connectionType: "token",
    steps: 3,
    configFields: [text("appId"), secret("clientSecret"), toolUsers],
  },
  signal: {
    name: "Signal",
    connectionType: "token",
    steps: 3,
    configFields: [text("phoneNumber")],
  },
  imessage: {
    name: "iMessage",
    connectionType: "token",
    steps: 3,
    configFields: [text("serverUrl"), secret("password")],
  },
  matrix: {
    name: "Matrix",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    configFields: [text("homeserver"), secret("accessToken")],
  },
  line: {
    name: "LINE",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    configFields: [
      secret("channelAccessToken", "LINE_CHANNEL_ACCESS_TOKEN"),
      secret("channelSecret", "LINE_CHANNEL_SECRET"),
    ],
  },
  msteams: {
    name: "Microsoft Teams",
    connectionType: "token",
    isPlugin: true,
    steps: 4,
    configFields: [
      text("appId", { envVar: "MSTEAMS_APP_ID" }),
      secret("appPassword", "MSTEAMS_APP_PASSWORD"),
    ],
  },
  googlechat: {
    name: "Google Chat",
    connectionType: "webhook",
    steps: 4,
    configFields: [text("serviceAccountKey")],
  },
  mattermost: {
    name: "Mattermost",
    connectionType: "token",
    isPlugin: true,
    steps: 3,
    configFields: [text("serverUrl"), secret("botToken")],
  },
} satisfies Record<string, ChannelMeta>

export type ChannelType = keyof typeof channelMeta

const primaryTypes: ChannelType[] = [
  "telegram",
  "discord",
  "whatsapp",
  "wechat",
  "dingtalk",
  "feishu",
  "wecom",
  "qqbot",
]

/** The messengers that are offered, in this order. The others are known when somebody has configured them. */
export const getPrimaryChannelTypes = (): readonly ChannelType[] => primaryTypes

export const isPrimaryChannel = (channelType: string) => primaryTypes.some(type => type === channelType)

export const isKnownChannel = (channelType: string): channelType is ChannelType =>
  Object.hasOwn(channelMeta, channelType)

export const metaOf = (channelType: ChannelType): ChannelMeta => channelMeta[channelType]
