import { setTimeout as wait } from "node:timers/promises"
import { clockTime } from "../cron/clock.ts"
import { whyUnusable } from "./available.ts"
import type { Incoming } from "./channel.ts"
import { findConnection } from "./connections.ts"
import { cutAtParagraphs } from "./cut-at-paragraphs.ts"
import { channelName } from "./list.ts"

const tryForMs = 10 * 60_000
const longestPause = 30_000

export type Recipient = {
  channelId: string
  /** The default account of the messenger when absent. */
  accountId?: string
  /** As the messenger's `send` takes it. */
  to: string
}

/**
 * The way out, for answers and for reports. Resolves when the service has taken the whole text. A connection that is
 * gone may come back: only after ten minutes it rejects, with the reason.
 */
export async function deliver({ channelId, accountId, to }: Recipient, text: string, answered?: Incoming) {
  // No plug-in is loaded later than at the start.
  const reason = whyUnusable(channelId)
  if (reason) throw new Error(reason)
  const giveUpAt = clockTime() + tryForMs
  for (let rest = text, pause = 1000; rest; ) {
    try {
      const connection = findConnection(channelId, accountId)
      if (!connection) throw new Error(`${channelName(channelId)} is not connected`)
      const [piece, behind] = cutAtParagraphs(rest, connection.channel.longestText)
      await connection.send(to, piece, answered)
      rest = behind
    } catch (error) {
      if (clockTime() + pause > giveUpAt) throw error
      await wait(pause, undefined, { ref: false })
      pause = Math.min(pause * 2, longestPause)
    }
  }
}
