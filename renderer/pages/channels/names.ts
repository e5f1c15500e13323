import i18next from "i18next"

/** The messengers that there are, by the page's name of their type. */
const channelNames: Partial<Record<string, string>> = {
  whatsapp: "WhatsApp",
  wechat: "WeChat",
  dingtalk: "DingTalk",
  telegram: "Telegram",
  discord: "Discord",
  signal: "Signal",
  feishu: "Feishu / Lark",
  wecom: "WeCom",
  imessage: "iMessage",
  matrix: "Matrix",
  line: "LINE",
  msteams: "Microsoft Teams",
  googlechat: "Google Chat",
  mattermost: "Mattermost",
  qqbot: "QQ Bot",
}

/** The type itself when nobody here knows it. */
export const getChannelDisplayName = (channelType: string) => channelNames[channelType] ?? channelType

/** The first account of a channel is called "default" until somebody names it. */
export const getAccountDisplayName = ({ accountId, name }: { accountId: string; name: string }) =>
  accountId === "default" && name === accountId ? i18next.t("channels:account.mainAccount") : name
