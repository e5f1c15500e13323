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
/** Milliseconds. After a weekend somebody may still wait for an answer, after months nobody does. */
export const tooLateMs = 3 * 24 * 60 * 60_000
/** Milliseconds. The limit of the backoff: the next texts to the chat wait, too. */
const longestPause = 10_000
/**
 * Milliseconds. If the service rejects a text for longer, the text itself may be the reason, so the next one is tried
 * as well.
 */
const aloneMs = 15_000
/** Milliseconds. Not all packages have a timeout of their own, and the next texts wait. */
const longestSendMs = 2 * 60_000

export type Recipient = {
  channelId: string
  /** Undefined for the messenger's default account. */
  accountId?: string
  /** The chat, in the format of the messenger's `send`. */
  to: string
}

type Text = {
  recipient: Recipient
  /** The part that the service hasn't accepted yet. */
  rest: string
  answered?: Incoming
  isTrue: () => boolean
  begunAt: number
  /**
   * Since when sending has failed. For an answer, the time without a connection doesn't count. Undefined before the
   * first failure: the computer may have slept for hours in the middle of the first attempt.
   */
  failsSince?: number
  sent: PromiseWithResolvers<void>
}

/** The unsent texts, by messenger, account and chat. */
const queues = new Map<string, Set<Text>>()

/**
 * Sends an answer or a report, and resolves when the service has accepted the whole text. Retries for ten minutes, then
 * rejects with the reason. While the messenger is disconnected, an answer waits for days. Each chat gets its texts in
 * order, also after an outage: nothing else shows which answer belongs to which question. A text is skipped if `isTrue`
 * returns false when its turn comes.
 */
export async function deliver(recipient: Recipient, text: string, answered?: Incoming, isTrue = () => true) {
  // Fails immediately: plug-ins are loaded only at the start, so waiting can't help.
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
    // Set once a text has failed and those behind it have to wait. They aren't tried, since the connection can be back
    // by then, and they would arrive first.
    let held: Error | undefined
    // The loop includes texts that are added in the meantime.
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
      // Keeps an answer while offline, since its recipient has asked and learns nothing else of it. A report that fails
      // is shown on the page of its task.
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
    // Also counts if the service accepts the piece after the timeout: otherwise it would be sent twice.
    const taken = connection.send(to, piece, answered).then(() => {
      if (text.rest === before) text.rest = behind
    })
    await withTimeout(longestSendMs, taken, `${channelName(channelId)} doesn't answer`)
  }
}
