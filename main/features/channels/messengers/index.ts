import { dingtalk } from "./dingtalk.ts"
import { discord } from "./discord.ts"
import { feishu } from "./feishu.ts"
import type { Messenger } from "./messenger.ts"
import { messengersNotOffered } from "./not-offered.ts"
import { qqbot } from "./qqbot.ts"
import { telegram } from "./telegram.ts"
import { wechat } from "./wechat.ts"
import { wecom } from "./wecom.ts"
import { whatsapp } from "./whatsapp.ts"

const messengers: Messenger[] = [
  telegram,
  discord,
  whatsapp,
  wechat,
  dingtalk,
  feishu,
  wecom,
  qqbot,
  ...messengersNotOffered,
]

/** Returns a messenger by the gateway's id. One that isn't listed, such as Slack, has no rules of its own. */
export const findMessenger = (channelId: string): Messenger =>
  messengers.find(({ id }) => id === channelId) ?? { id: channelId, reloads: true }
