import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"

const pauseMs = 60_000

/** What was said to which chat, and when. */
const said = new Map<string, number>()

/**
 * Tells a chat why messages in it are not read. Once a minute: a flood of them would else be answered with another,
 * for which services shut a bot out.
 */
export function refuse(recipient: Recipient, reason: string, message: Incoming) {
  const now = Date.now()
  for (const [key, time] of said) if (now - time >= pauseMs) said.delete(key)
  const key = JSON.stringify([recipient, reason])
  if (said.has(key)) return
  said.set(key, now)
  deliver(recipient, reason, message).catch(() => {})
}
