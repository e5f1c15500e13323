import { isDeepStrictEqual } from "node:util"
import { runsOf } from "../../agent/active-run.ts"
import { currentConfig } from "../../config/config.ts"
import { findAgent } from "../../config/find-agent.ts"
import { changeEntry, ensureEntry, readEntry, readIndex } from "../../sessions/index-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { defaultAgent } from "../../sessions/workspaces.ts"
import type { Incoming } from "./channel.ts"
import { type AccountSettings, idsIn } from "./settings.ts"

const firstOnes = 3

/** The chat of a sender with the agent that answers them. */
export function sessionKeyFor({ channelId, accountId }: AccountSettings, { sender, group }: Incoming) {
  const place = group ? `group:${group.id}:${sender.id}` : `direct:${sender.id}`
  return `agent:${agentFor(channelId, accountId)}:${channelId}:${accountId}:${place}`
}

/**
 * Notes a chat as the page and the list of recipients show it. Tells whether it is a new one, and whether the model
 * begins anew in it, since nobody has written there for long.
 */
export function openSession(
  sessionKey: string,
  { channelId, accountId }: AccountSettings,
  { sender, group, to }: Incoming,
): { isNew: boolean; beginsAnew: boolean } {
  const before = readEntry(sessionKey)
  const { updatedAt } = ensureEntry(sessionKey)
  const idleMinutes = currentConfig().session?.idleMinutes || Infinity
  const isIdle = Date.now() - updatedAt > idleMinutes * 60_000

  const label = sender.name || sender.id
  const fields = {
    deliveryContext: { channel: channelId, accountId, to },
    origin: { provider: channelId, label, chatType: group ? "group" : "direct" },
    displayName: group ? group.name || group.id : label,
  }
  if (!isDeepStrictEqual({ ...before, ...fields }, before)) changeEntry(sessionKey, fields)
  return { isNew: !before, beginsAnew: isIdle && !runsOf(sessionKey).length }
}

/**
 * Of the first ones who write to a bot one is its owner, who learns in this way how to be known by it. That the settings
 * name somebody is not enough: it can be a wrong id. Once its owner has written, all others are guests.
 */
export function mayBeOwner({ channelId, accountId, fields }: AccountSettings, sessionKey: string): boolean {
  const { agentId } = parseSessionKey(sessionKey)
  const place = `agent:${agentId}:${channelId}:${accountId}:`
  const chats = Object.keys(readIndex(agentId)).filter(key => key.startsWith(place))
  return (
    chats.length <= firstOnes &&
    !idsIn(fields.allowFrom).some(id => chats.some(key => key.endsWith(`:${id}`)))
  )
}

/** Who answers: the agent of the account, else that of the messenger, else the default one. */
function agentFor(channelId: string, accountId: string): string {
  const { bindings = [] } = currentConfig()
  const bound = (account?: string) =>
    bindings
      .findLast(({ agentId, match: { channel, accountId, ...limits } }) => {
        const isMeant = channel === channelId && (accountId?.trim() || undefined) === account
        // One with a limit that is not known here, such as a single person, must not hold for everybody.
        if (!isMeant || Object.keys(limits).length) return false
        return agentId === "main" || findAgent(agentId)
      })
      ?.agentId.toLowerCase()
  return bound(accountId) ?? bound() ?? defaultAgent()
}
