import { activeRuns } from "../../agent/active-run.ts"

const maxPerChat = 5
const maxInAll = 20

/**
 * Whether guests have too many messages without a reply, in this chat or in all, to accept another one. Each costs the
 * owner a request to a model, and delays the owner's own messages.
 */
export function isFlooded(sessionKey: string): boolean {
  const guests = activeRuns().filter(({ isGuest }) => isGuest)
  const own = guests.filter(run => run.sessionKey === sessionKey)
  return guests.length >= maxInAll || own.length >= maxPerChat
}
