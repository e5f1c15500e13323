import { setTimeout as wait } from "node:timers/promises"
import { clockTime } from "../cron/clock.ts"
import { whyUnusable } from "./available.ts"
import type { Incoming } from "./channel.ts"
import { findConnection } from "./connections.ts"
import { cutAtParagraphs } from "./cut-at-paragraphs.ts"
import { channelName } from "./list.ts"

const tryForMs = 10 * 60_000
const longestPause = 30_000
/** A text that is refused again and again keeps the next ones waiting no longer than this. */
const longestTurn = 60_000

/** The latest text on its way to each chat. */
const latest = new Map<string, Promise<void>>()

export type Recipient = {
  channelId: string
  /** The default account of the messenger when absent. */
  accountId?: string
  /** As the messenger's `send` takes it. */
  to: string
}

/**
 * The way out, for answers and for reports. Resolves when the service has taken the whole text. A connection that is
 * gone may come back: only after ten minutes it rejects, with the reason. Each chat hears its texts in their order, also
 * when the service was busy for a moment: nothing else tells which answer belongs to which question.
 */
export async function deliver(recipient: Recipient, text: string, answered?: Incoming) {
  const chat = JSON.stringify([recipient.channelId, recipient.accountId, recipient.to])
  const before = latest.get(chat)
  const turn = Promise.race([before, before && wait(longestTurn, undefined, { ref: false })])
  const sent = turn.then(() => sendWhole(recipient, text, answered))
  const settled = sent.catch(() => {})
  latest.set(chat, settled)
  await sent.finally(() => latest.get(chat) === settled && latest.delete(chat))
}

async function sendWhole({ channelId, accountId, to }: Recipient, text: string, answered?: Incoming) {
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
