import { setTimeout as wait } from "node:timers/promises"
import { clockTime } from "../cron/clock.ts"
import { whyUnusable } from "./available.ts"
import type { Incoming } from "./channel.ts"
import { findConnection } from "./connections.ts"
import { channelName, findChannel } from "./list.ts"
import { cutAtParagraphs } from "./split-message.ts"
import { withoutStars } from "./strip-emphasis.ts"
import { withTimeout } from "./with-timeout.ts"

const tryForMs = 10 * 60_000
/** After a weekend somebody may still wait for an answer, after months nobody does. */
export const tooLateMs = 3 * 24 * 60 * 60_000
/** Answers wait for it, also the next ones. */
const longestPause = 10_000
/** What is refused for longer may be so for its own sake: then the next text is tried too. */
const aloneMs = 15_000
/** Not all packages give up by themselves, and the next texts wait. */
const longestSendMs = 2 * 60_000

export type Recipient = {
  channelId: string
  /** The default account of the messenger when absent. */
  accountId?: string
  /** As the messenger's `send` takes it. */
  to: string
}

type Text = {
  recipient: Recipient
  /** What the service has not taken yet. */
  rest: string
  answered?: Incoming
  begunAt: number
  /** Since when the service could have taken it. */
  since: number
  sent: PromiseWithResolvers<void>
}

/** What is on its way to each chat. */
const queues = new Map<string, Set<Text>>()

/**
 * The way out, for answers and for reports. Resolves when the service has taken the whole text. A connection that is
 * gone may come back: only after ten minutes it rejects, with the reason, and an answer waits for days. Each chat hears
 * its texts in their order, also after an outage: nothing else tells which answer belongs to which question.
 */
export async function deliver(recipient: Recipient, text: string, answered?: Incoming) {
  // No plug-in is loaded later than at the start.
  const reason = whyUnusable(recipient.channelId)
  if (reason) throw new Error(reason)
  const sent = Promise.withResolvers<void>()
  const now = clockTime()
  const rest = findChannel(recipient.channelId)?.showsMarkdown ? text : withoutStars(text)
  const entry = { recipient, rest, answered, begunAt: now, since: now, sent }
  const chat = JSON.stringify([recipient.channelId, recipient.accountId, recipient.to])
  const queue = queues.get(chat)
  if (queue) queue.add(entry)
  else sendAll(chat, new Set([entry])).catch(sent.reject)
  await sent.promise
}

async function sendAll(chat: string, queue: Set<Text>) {
  queues.set(chat, queue)
  for (let pause = 1000; queue.size; pause = Math.min(pause * 2, longestPause)) {
    // Also those that are added in the meantime.
    for (const text of queue) {
      const failure = await send(text).then(
        () => undefined,
        (error: Error) => error,
      )
      const now = clockTime()
      if (failure && waitsForNetwork(text)) text.since = now
      if (failure && now - text.since + pause < tryForMs) {
        if (now - text.begunAt < aloneMs) break
        continue
      }
      queue.delete(text)
      if (failure) text.sent.reject(failure)
      else {
        text.sent.resolve()
        pause = 1000
      }
    }
    if (queue.size) await wait(pause, undefined, { ref: false })
  }
  queues.delete(chat)
}

/** Somebody asked, and hears nothing else of it. A task's report that doesn't arrive is told on its page. */
const waitsForNetwork = ({ recipient: { channelId, accountId }, answered, begunAt }: Text) =>
  answered && clockTime() - begunAt < tooLateMs && findConnection(channelId, accountId)?.isConnected === false

async function send(text: Text) {
  const { recipient, answered } = text
  const { channelId, accountId, to } = recipient
  while (text.rest) {
    const connection = findConnection(channelId, accountId)
    if (!connection) throw new Error(`${channelName(channelId)} is not connected`)
    const [piece, behind] = cutAtParagraphs(text.rest, connection.channel.longestText)
    await withTimeout(
      longestSendMs,
      connection.send(to, piece, answered),
      `${channelName(channelId)} doesn't answer`,
    )
    text.rest = behind
  }
}
