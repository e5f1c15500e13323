/*
 * Turns the sessions of all agents into delivery targets for one channel. Each session is reduced
 * to a target with its time, then the targets are filtered, merged and sorted, and the time is
 * removed again.
 */
import { toGatewayChannelId } from "../../../../common/channel-types.ts"
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { fieldsOf } from "../../../../common/plain-object.ts"
import { listAllSessions } from "../../../chat/sessions/all-sessions.ts"
import type { SessionEntry } from "../../../chat/sessions/session-index.ts"
import { stringOrEmpty, trimmedText } from "../../../core/text-of.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { deliveryTarget, matching, mergeDuplicates } from "./target.ts"

/** Lists the recipients who already have a chat with an agent, the most recent first. */
export async function findKnownChats(request: TargetRequest): Promise<DeliveryTarget[]> {
  const chats = (await listAllSessions()).flatMap(entry => chatIn(entry, request) ?? [])
  return mergeDuplicates(chats.filter(matching(request.query)))
    .sort((a, b) => b.updatedAt - a.updatedAt || a.label.localeCompare(b.label))
    .map(({ updatedAt, ...target }) => target)
}

function chatIn(entry: SessionEntry, { channelId, accountId }: TargetRequest) {
  const delivery = fieldsOf(entry.deliveryContext)
  const origin = fieldsOf(entry.origin)
  // The same facts can be in several places. The delivery context is asked first, and the
  // session's origin last.
  const channel = firstText(
    delivery.channel,
    entry.lastChannel,
    entry.channel,
    origin.provider,
    origin.surface,
  )
  if (!channel || toGatewayChannelId(channel) !== channelId) return undefined
  const account = firstText(delivery.accountId, entry.lastAccountId, origin.accountId)
  // A session that names no account is also left out if the search is for a certain account.
  if (accountId && account !== accountId) return undefined
  const value = firstText(delivery.to, entry.lastTo, origin.to)
  if (!value) return undefined
  const kind = kindOf(firstText(entry.chatType, origin.chatType), value, channelId)
  const target = deliveryTarget(value, kind, firstText(entry.displayName, entry.subject, origin.label))
  // A session without a time counts as the oldest. Equal times are sorted by label.
  return { ...target, updatedAt: typeof entry.updatedAt === "number" ? entry.updatedAt : 0 }
}

/**
 * Blank texts and values that aren't text are skipped, so the next source gets its turn.
 */
const firstText = (...values: unknown[]) => values.map(trimmedText).find(text => text)

/**
 * Only "group" and "channel" are taken from the session. Otherwise the recipient's form decides:
 * "cid7" is a group on DingTalk, while "044" is a user.
 */
function kindOf(chatType: string | undefined, value: string, channelId: string): string {
  const type = stringOrEmpty(chatType).toLowerCase()
  if (type === "group" || type === "channel") return type
  if (value.startsWith("chat:") || value.includes(":group:")) return "group"
  if (value.includes(":channel:")) return "channel"
  return channelId === "dingtalk" && value.startsWith("cid") ? "group" : "user"
}
