import { isDeepStrictEqual } from "node:util"
import { runsOf } from "../../agent/active-run.ts"
import { currentConfig } from "../../config/config.ts"
import { beginAnew } from "../../sessions/begin-anew.ts"
import { changeEntry, ensureEntry, readEntry } from "../../sessions/index-file.ts"
import type { Incoming } from "./channel.ts"
import type { AccountSettings } from "./settings.ts"

/** The chat of a sender with the agent that answers them, as the page and the list of recipients show it. */
export function openSession({ channelId, accountId }: AccountSettings, { sender, group, to }: Incoming) {
  const place = group ? `group:${group.id}:${sender.id}` : `direct:${sender.id}`
  const sessionKey = `agent:${agentFor(channelId, accountId)}:${channelId}:${accountId}:${place}`
  const before = readEntry(sessionKey)
  const { updatedAt } = ensureEntry(sessionKey)
  const idleMinutes = currentConfig().session?.idleMinutes
  const isOver = before && idleMinutes && Date.now() - updatedAt > idleMinutes * 60_000
  if (isOver && !runsOf(sessionKey).length) beginAnew(sessionKey)

  const label = sender.name || sender.id
  const fields = {
    deliveryContext: { channel: channelId, accountId, to },
    origin: { provider: channelId, label, chatType: group ? "group" : "direct" },
    displayName: group ? group.name || group.id : label,
  }
  if (!isDeepStrictEqual({ ...before, ...fields }, before)) changeEntry(sessionKey, fields)
  return { sessionKey, isNew: !before }
}

/** Who answers: the agent of the account, else that of the messenger, else the default one. */
function agentFor(channelId: string, accountId: string): string {
  const { bindings = [], agents } = currentConfig()
  const list = agents?.list ?? []
  const bound = (account?: string) =>
    bindings.findLast(({ agentId, match }) => {
      const isMeant = match.channel === channelId && (match.accountId?.trim() || undefined) === account
      return isMeant && (agentId === "main" || list.some(({ id }) => id === agentId))
    })?.agentId
  const byDefault = list.find(agent => agent.default) ?? list[0]
  return bound(accountId) ?? bound() ?? byDefault?.id ?? "main"
}
