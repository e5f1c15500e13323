import { isDeepStrictEqual } from "node:util"
import { runsOf } from "../../agent/active-run.ts"
import { currentConfig } from "../../config/config.ts"
import { findAgent } from "../../config/find-agent.ts"
import { changeEntry, ensureEntry, readEntry, readIndex } from "../../sessions/index-file.ts"
import { parseSessionKey } from "../../sessions/session-key.ts"
import { defaultAgent } from "../../sessions/workspaces.ts"
import { type AccountSettings, idsIn } from "./account-settings.ts"
import type { Incoming } from "./channel.ts"

const maxCandidates = 3

/** Returns the session key for a sender's chat with the agent of the account. */
export function sessionKeyFor({ channelId, accountId }: AccountSettings, { sender, group }: Incoming) {
  const place = group ? `group:${group.id}:${sender.id}` : `direct:${sender.id}`
  return `agent:${agentFor(channelId, accountId)}:${channelId}:${accountId}:${place}`
}

/**
 * Adds a chat to the session index or updates it there, with what the page and the list of recipients show of it.
 * Returns whether it is new, and whether the model starts with an empty context (`clearsContext`), since nobody has
 * written there for long.
 */
export function openSession(
  sessionKey: string,
  { channelId, accountId }: AccountSettings,
  { sender, group, to }: Incoming,
): { isNew: boolean; clearsContext: boolean } {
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
  return { isNew: !before, clearsContext: isIdle && !runsOf(sessionKey).length }
}

/**
 * Whether a sender may be the bot's owner, and has to learn how it recognises them. True for the first few people,
 * until somebody has written whom `allowFrom` lists: an entry alone proves nothing, since its id can be wrong.
 */
export function mayBeOwner({ channelId, accountId, fields }: AccountSettings, sessionKey: string): boolean {
  const { agentId } = parseSessionKey(sessionKey)
  const chatsAt = (agent: string, place: string) =>
    Object.keys(readIndex(agent)).filter(key => key.startsWith(`agent:${agent}:${place}:`))
  const chats = chatsAt(agentId, `${channelId}:${accountId}`)
  // Owners don't write to a bot that they have only for others, but to the one of their default agent.
  const allChats = [...chats, ...chatsAt(defaultAgent(), channelId)]
  return (
    chats.length <= maxCandidates &&
    !idsIn(fields.allowFrom).some(id => allChats.some(key => key.endsWith(`:${id}`)))
  )
}

/** Returns the agent for an account: its own, else that of its messenger, else the default agent. */
function agentFor(channelId: string, accountId: string): string {
  const { bindings = [] } = currentConfig()
  const bound = (account?: string) =>
    bindings
      .findLast(({ agentId, match: { channel, accountId, ...limits } }) => {
        const isMeant = channel === channelId && (accountId?.trim() || undefined) === account
        // Skips bindings with further conditions, such as a single sender. They aren't supported here, and mustn't
        // apply to everybody.
        if (!isMeant || Object.keys(limits).length) return false
        return agentId === "main" || findAgent(agentId)
      })
      ?.agentId.toLowerCase()
  return bound(accountId) ?? bound() ?? defaultAgent()
}
