/*
 * Answers a search by joining the results of a messenger's own finder, if it has one, with the
 * chats found in the sessions. The query is trimmed and put in lower case once, before the cache
 * and both finders use it.
 */
import { toGatewayChannelId } from "../../../../common/channel-types.ts"
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { findMessenger } from "../messengers/index.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { findKnownChats } from "./known-chats.ts"
import { mergeDuplicates } from "./target.ts"

const freshForMs = 60_000
const cache = new Map<string, { expiresAt: number; targets: DeliveryTarget[] }>()

interface Search {
  channelType: string
  accountId?: string
  query?: string
}

/** Lists the recipients that an account can write to. Results are cached for a minute. */
export async function listDeliveryTargets({
  channelType,
  accountId,
  query,
}: Search): Promise<DeliveryTarget[]> {
  const channelId = toGatewayChannelId(channelType)
  const request: TargetRequest = { channelId, accountId, query: query?.trim().toLowerCase() }
  const key = [channelId, accountId, request.query].join("::")
  // Expired entries of all searches go first, so whatever the lookup finds is still valid and old
  // queries don't pile up.
  for (const [name, { expiresAt }] of cache) if (expiresAt <= Date.now()) cache.delete(name)
  const known = cache.get(key)
  if (known) return known.targets
  const targets = await findTargets(request)
  // A search that throws never gets here, so the next call tries again.
  cache.set(key, { expiresAt: Date.now() + freshForMs, targets })
  return targets
}

async function findTargets(request: TargetRequest): Promise<DeliveryTarget[]> {
  const messenger = findMessenger(request.channelId)
  const [others = [], chats] = await Promise.all([messenger.findTargets?.(request), findKnownChats(request)])
  // The order matters beyond display: among duplicates, the first one's kind and name are kept.
  return mergeDuplicates(messenger.chatsFirst ? [...chats, ...others] : [...others, ...chats])
}
