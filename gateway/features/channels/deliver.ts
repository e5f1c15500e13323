import { setTimeout as wait } from "node:timers/promises"
import { clockTime } from "../cron/clock.ts"
import type { Incoming } from "./channel.ts"
import { channelName, findChannel } from "./channel-list.ts"
import { findConnection } from "./find-connection.ts"
import { splitMessage } from "./split-message.ts"
import { stripEmphasis } from "./strip-emphasis.ts"
import { whyUnusable } from "./usable-channels.ts"
import { withTimeout } from "./with-timeout.ts"

const giveUpAfterMs = 10 * 60_000
/** Milliseconds. After a weekend somebody may still wait for a reply, after months nobody does. */
export const maxReplyAgeMs = 3 * 24 * 60 * 60_000
/** Milliseconds. The limit of the backoff: the next texts to the chat wait, too. */
const maxBackoffMs = 10_000
/**
 * Milliseconds. If the service rejects a text for longer, the text itself may be the reason, so the next one is tried
 * as well.
 */
const blocksQueueMs = 15_000
/** Milliseconds. Not all packages have a timeout of their own, and the next texts wait. */
const sendTimeoutMs = 2 * 60_000

export type Recipient = {
  channelId: string
  /** Undefined for the messenger's default account. */
  accountId?: string
  /** The chat, in the format of the messenger's `send`. */
  to: string
}

type QueuedText = {
  recipient: Recipient
  /** The part that the service hasn't accepted yet. */
  rest: string
  /** The message to which the text replies. Undefined for a task's report. */
  repliedTo?: Incoming
  isStillValid: () => boolean
  queuedAt: number
  /**
   * Since when sending has failed. For a reply, the time without a connection doesn't count. Undefined before the first
   * failure: the computer may have slept for hours in the middle of the first attempt.
   */
  failsSince?: number
  sent: PromiseWithResolvers<void>
}

/** The unsent texts, by messenger, account and chat. */
const queues = new Map<string, Set<QueuedText>>()

/**
 * Sends a reply to a message, or a task's report, and resolves when the service has accepted the whole text. Retries
 * for ten minutes, then rejects with the reason. While the messenger is disconnected, a reply waits for up to three
 * days. Each chat gets its texts in order, also after an outage: nothing else shows which reply belongs to which
 * message. A text is skipped if `isStillValid` returns false when it is next in the queue.
 */
export async function deliver(
  recipient: Recipient,
  text: string,
  repliedTo?: Incoming,
  isStillValid = () => true,
) {
  // Fails immediately: plug-ins are loaded only at the start, so waiting can't help.
  const reason = whyUnusable(recipient.channelId)
  if (reason) throw new Error(reason)
  const sent = Promise.withResolvers<void>()
  const rest = findChannel(recipient.channelId)?.showsMarkdown ? text : stripEmphasis(text)
  const entry = { recipient, rest, repliedTo, isStillValid, queuedAt: clockTime(), sent }
  const chat = JSON.stringify([recipient.channelId, recipient.accountId, recipient.to])
  const queue = queues.get(chat)
  if (queue) queue.add(entry)
  else sendAll(chat, new Set([entry])).catch(sent.reject)
  await sent.promise
}

async function sendAll(chat: string, queue: Set<QueuedText>) {
  queues.set(chat, queue)
  for (let pause = 1000; queue.size; pause = Math.min(pause * 2, maxBackoffMs)) {
    // Set once a text has failed and those behind it have to wait. They aren't tried, since the connection can be back
    // by then, and they would arrive first.
    let blockedBy: Error | undefined
    // The loop includes texts that are added in the meantime.
    for (const text of queue) {
      const failure =
        blockedBy ??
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
      // Keeps a reply while offline: the sender of the message wouldn't learn that it failed. A report that fails is
      // shown on the page with the tasks.
      if (isOffline && text.repliedTo && now - text.queuedAt < maxReplyAgeMs) text.failsSince = now
      text.failsSince ??= now
      const age = now - text.failsSince
      if (age + pause >= giveUpAfterMs) {
        queue.delete(text)
        text.sent.reject(failure)
      } else if (isOffline || age < blocksQueueMs) blockedBy = failure
    }
    if (queue.size) await wait(pause, undefined, { ref: false })
  }
  queues.delete(chat)
}

async function send(text: QueuedText) {
  const { recipient, repliedTo } = text
  const { channelId, accountId, to } = recipient
  while (text.rest && text.isStillValid()) {
    const connection = findConnection(channelId, accountId)
    if (!connection) throw new Error(`${channelName(channelId)} is not connected`)
    const [piece, behind] = splitMessage(text.rest, connection.channel.maxMessageLength)
    const before = text.rest
    // Also counts if the service accepts the piece after the timeout: otherwise it would be sent twice.
    const taken = connection.send(to, piece, repliedTo).then(() => {
      if (text.rest === before) text.rest = behind
    })
    await withTimeout(sendTimeoutMs, taken, `${channelName(channelId)} doesn't answer`)
  }
}
