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
  isTrue: () => boolean
  begunAt: number
  /**
   * Since when the service could have taken it and has not. Absent before the first failure: the lid may have been
   * closed for hours in the middle of the first attempt.
   */
  failsSince?: number
  sent: PromiseWithResolvers<void>
}

/** What is on its way to each chat. */
const queues = new Map<string, Set<Text>>()

/**
 * The way out, for answers and for reports. Resolves when the service has taken the whole text. A connection that is
 * gone may come back: only after ten minutes it rejects, with the reason, and an answer waits for days. Each chat hears
 * its texts in their order, also after an outage: nothing else tells which answer belongs to which question. What is no
 * longer true when its turn comes is left out.
 */
export async function deliver(recipient: Recipient, text: string, answered?: Incoming, isTrue = () => true) {
  // No plug-in is loaded later than at the start.
  const reason = whyUnusable(recipient.channelId)
  if (reason) throw new Error(reason)
  const sent = Promise.withResolvers<void>()
  const rest = findChannel(recipient.channelId)?.showsMarkdown ? text : withoutStars(text)
  const entry = { recipient, rest, answered, isTrue, begunAt: clockTime(), sent }
  const chat = JSON.stringify([recipient.channelId, recipient.accountId, recipient.to])
  const queue = queues.get(chat)
  if (queue) queue.add(entry)
  else sendAll(chat, new Set([entry])).catch(sent.reject)
  await sent.promise
}

async function sendAll(chat: string, queue: Set<Text>) {
  queues.set(chat, queue)
  for (let pause = 1000; queue.size; pause = Math.min(pause * 2, longestPause)) {
    // Why the texts behind the first one wait with it: the connection can be back before they are tried.
    let held: Error | undefined
    // Also those that are added in the meantime.
    for (const text of queue) {
      const failure =
        held ??
        (await send(text).then(
          () => undefined,
          (error: Error) => error,
        ))
      if (!failure) {
        queue.delete(text)
        text.sent.resolve()
        pause = 1000
        continue
      }
      const now = clockTime()
      const isOffline =
        findConnection(text.recipient.channelId, text.recipient.accountId)?.isConnected === false
      // Somebody asked, and hears nothing else of it. A task's report that doesn't arrive is told on its page.
      if (isOffline && text.answered && now - text.begunAt < tooLateMs) text.failsSince = now
      text.failsSince ??= now
      const age = now - text.failsSince
      if (age + pause >= tryForMs) {
        queue.delete(text)
        text.sent.reject(failure)
      } else if (isOffline || age < aloneMs) held = failure
    }
    if (queue.size) await wait(pause, undefined, { ref: false })
  }
  queues.delete(chat)
}

async function send(text: Text) {
  const { recipient, answered } = text
  const { channelId, accountId, to } = recipient
  while (text.rest && text.isTrue()) {
    const connection = findConnection(channelId, accountId)
    if (!connection) throw new Error(`${channelName(channelId)} is not connected`)
    const [piece, behind] = cutAtParagraphs(text.rest, connection.channel.longestText)
    const before = text.rest
    // It may still be taken when nobody waits for it any more, and would else be sent twice.
    const taken = connection.send(to, piece, answered).then(() => {
      if (text.rest === before) text.rest = behind
    })
    await withTimeout(longestSendMs, taken, `${channelName(channelId)} doesn't answer`)
  }
}
