import type { Channel } from "./channel.ts"
import { dingtalk } from "./messengers/dingtalk.ts"
import { discord } from "./messengers/discord.ts"
import { feishu } from "./messengers/feishu.ts"
import { qqbot } from "./messengers/qqbot.ts"
import { telegram } from "./messengers/telegram.ts"
import { wecom } from "./messengers/wecom.ts"
import { whatsapp } from "./messengers/whatsapp.ts"

/** All supported messengers. Their packages are only loaded when an account is connected. */
export const supportedChannels: Channel[] = [telegram, discord, feishu, wecom, dingtalk, qqbot, whatsapp]

/** The messengers that need no plug-in. */
export const builtInChannels: Channel[] = [telegram]

/** The names of messengers that can be configured, but aren't supported here. */
const unsupportedNames: Record<string, string> = {
  "brantlix-weixin": "WeChat",
  googlechat: "Google Chat",
  imessage: "iMessage",
  line: "LINE",
  matrix: "Matrix",
  mattermost: "Mattermost",
  msteams: "Microsoft Teams",
  signal: "Signal",
  slack: "Slack",
}

export const findChannel = (id: string) => supportedChannels.find(channel => channel.id === id)

export const channelName = (id: string) => findChannel(id)?.name ?? unsupportedNames[id] ?? id
