import { create } from "zustand"
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { createPersistentMap } from "../../../core/persistent-map.ts"
import { chatImageCache } from "../../files/image-cache.ts"
import type { UnansweredMessage } from "../../session-hooks.ts"
import { toMillis } from "../../to-millis.ts"
import { cacheFiles, type SentMessage } from "./user-message.ts"

export interface OutboxMessage {
  sessionKey: string
  message: SentMessage
  typed: string
  attachments: readonly StagedAttachment[]
  /** Whether the message is being sent to the gateway, or waits for those before it. */
  isSending?: boolean
  /** Why the message has failed, as a text or a translation key. */
  error?: string
  /** Whether the chat's history has the message, not whether the page has stored it. */
  isStored?: boolean
  /** Whether a retry has to send a new message, since the gateway won't answer this one any more. */
  isRefused?: boolean
  /** Whether the page has saved the message as a note. It is then never sent to the gateway. */
  isNote?: boolean
}

/** Removes the previews, which can be large, and are loaded again with the history. */
function withoutPreviews(kept: OutboxMessage): OutboxMessage {
  const strip = <File extends object>(file: File) => ({ ...file, preview: null })
  const { _attachedFiles: files, ...message } = kept.message
  return {
    ...kept,
    message: { ...message, ...(files && { _attachedFiles: files.map(strip) }) },
    attachments: kept.attachments.map(strip),
  }
}

const { values, whenRead, save } = createPersistentMap<OutboxMessage, OutboxMessage>("sent-messages", {
  idOf: ({ message }) => message.id,
  toStored: kept => (kept.isNote ? undefined : withoutPreviews(kept)),
  fromStored: kept => ({ ...kept, isSending: false }),
})

/**
 * The outbox of the Legacy chat (the chat page has its own, with `OutboxPrompt`s): every message from the moment it is
 * sent until the chat's history has its reply, by message id, oldest first. It survives a reload of the page, since the
 * composer no longer has the text. Notes stay until the reload.
 */
export const useOutbox = create<ReadonlyMap<string, OutboxMessage>>(() => new Map())

const show = () => useOutbox.setState(new Map(values), true)

/** Settles when the messages from before a reload have been read. */
export const outboxRead: Promise<void> = whenRead.then(() => {
  // Local storage, where file names are cached, loses the last seconds if the application is killed. So they are cached
  // again.
  const files = [...values.values()].flatMap(({ attachments }) => attachments)
  cacheFiles(files.filter(({ stagedPath }) => !chatImageCache.has(stagedPath)))
  show()
})

/** Settles when all changes up to now are on disk. */
export let outboxSaved: Promise<void> = Promise.resolve()

function changed(): void {
  show()
  outboxSaved = save()
}

export const sentAt = ({ timestamp = 0 }: SentMessage): number => toMillis(timestamp)

/** Returns all messages of the outbox, also notes, so that their chats stay in the list. */
export async function unansweredMessages(): Promise<UnansweredMessage[]> {
  await whenRead
  return [...values.values()].map(({ sessionKey, message, typed, attachments }) => ({
    sessionKey,
    text: typed || (attachments[0]?.fileName ?? ""),
    sentAt: sentAt(message),
  }))
}

export const outboxMessagesOf = (sessionKey: string): OutboxMessage[] =>
  [...values.values()].filter(kept => kept.sessionKey === sessionKey)

export function putIntoOutbox(kept: OutboxMessage): void {
  values.set(kept.message.id, kept)
  changed()
}

export function changeOutboxMessage(id: string, change: Partial<OutboxMessage>): void {
  const kept = values.get(id)
  if (kept) putIntoOutbox({ ...kept, ...change })
}

export function removeFromOutbox(id: string): void {
  if (values.delete(id)) changed()
}
