import type { Incoming } from "./channel.ts"
import { deliver, type Recipient } from "./deliver.ts"

/** Milliseconds between two refusals with the same reason in a chat. */
const minIntervalMs = 60_000

/** Timestamps of the latest refusals, by recipient and reason. */
const lastRefusals = new Map<string, number>()

/**
 * Tells a chat why its messages aren't read, at most once a minute. Services ban bots that respond to a flood of
 * messages with another.
 */
export function sendRefusal(recipient: Recipient, reason: string, message: Incoming) {
  const now = Date.now()
  for (const [key, time] of lastRefusals) if (now - time >= minIntervalMs) lastRefusals.delete(key)
  const key = JSON.stringify([recipient, reason])
  if (lastRefusals.has(key)) return
  lastRefusals.set(key, now)
  deliver(recipient, reason, message).catch(() => {})
}
