/*
 * Gathers the fake messenger services in one table, so that the same code can run with each of
 * them. A row joins the function that starts a service with ids in that service's format. Loading
 * the table starts nothing: that waits for a call of `start`.
 */
import { startDingtalk } from "./dingtalk.ts"
import { startDiscord } from "./discord.ts"
import { startFeishu } from "./feishu.ts"
import type { Messenger } from "./messenger.ts"
import { startQqbot } from "./qqbot.ts"
import { startTelegram } from "./telegram.ts"
import { startWecom } from "./wecom.ts"

type Row = {
  start: () => Promise<Messenger>
  /** In the service's own format: the ids of two people and a group. */
  user: string
  stranger: string
  group: string
  /** Whether the bot replies to strangers by default. */
  hearsStrangers: boolean
}

/**
 * Looking up a key that isn't listed here gives undefined at run time.
 */
export const messengers: Record<string, Row> = {
  telegram: { start: startTelegram, user: "42", stranger: "43", group: "-7", hearsStrangers: false },
  discord: { start: startDiscord, user: "42", stranger: "43", group: "200", hearsStrangers: true },
  feishu: { start: startFeishu, user: "ou_42", stranger: "ou_43", group: "oc_7", hearsStrangers: true },
  wecom: { start: startWecom, user: "Ann", stranger: "Bob", group: "wr7", hearsStrangers: true },
  dingtalk: { start: startDingtalk, user: "042", stranger: "043", group: "cid7", hearsStrangers: true },
  qqbot: { start: startQqbot, user: "A42", stranger: "B43", group: "C7", hearsStrangers: true },
}
