import { create } from "zustand"
import type { StagedAttachment } from "../../../../common/file-refs.ts"
import { createPersistentMap } from "../../../core/persistent-map.ts"
import { chatImageCache } from "../../files/image-cache.ts"
import type { UnansweredText } from "../../history-loaders.ts"
import { toMillis } from "../../to-millis.ts"
import { rememberFiles, type SentMessage } from "./user-message.ts"

export interface KeptMessage {
  sessionKey: string
  message: SentMessage
  typed: string
  attachments: readonly StagedAttachment[]
  /** It is on its way to the gateway. */
  isOpen?: boolean
  /** Why it could not be sent. */
  error?: string
  /** The chat's history has it. */
  isStored?: boolean
  /** The gateway can't go on where it was cut: only as a new message it is answered. */
  isRefused?: boolean
  /** It was answered here, and the gateway never hears of it. */
  isNote?: boolean
}

/** They can be large, and come anew with the history. */
function withoutPreviews(kept: KeptMessage): KeptMessage {
  const strip = <File extends object>(file: File) => ({ ...file, preview: null })
  const { _attachedFiles: files, ...message } = kept.message
  return {
    ...kept,
    message: { ...message, ...(files && { _attachedFiles: files.map(strip) }) },
    attachments: kept.attachments.map(strip),
  }
}

const { values, isRead, save } = createPersistentMap<KeptMessage, KeptMessage>("sent-messages", {
  idOf: ({ message }) => message.id,
  toKept: kept => (kept.isNote ? undefined : withoutPreviews(kept)),
  fromKept: kept => ({ ...kept, isOpen: false }),
})

/**
 * By its id every message from the moment it is sent until the chat's history has its answer, the oldest first. The
 * composer has let go of it, so it also outlives the page.
 */
export const useKeptMessages = create<ReadonlyMap<string, KeptMessage>>(() => new Map())

const show = () => useKeptMessages.setState(new Map(values), true)

/** What an earlier page has left is there when this settles. */
export const messagesRead: Promise<void> = isRead.then(() => {
  // Where the page keeps the names of files, a kill takes the last seconds.
  const files = [...values.values()].flatMap(({ attachments }) => attachments)
  rememberFiles(files.filter(({ stagedPath }) => !chatImageCache.has(stagedPath)))
  show()
})

/** The disk has all that is kept by now when this settles. */
export let messagesSaved: Promise<void> = Promise.resolve()

function changed(): void {
  show()
  messagesSaved = save()
}

export const sentAt = ({ timestamp = 0 }: SentMessage): number => toMillis(timestamp)

export async function unansweredMessages(): Promise<UnansweredText[]> {
  await isRead
  return [...values.values()].map(({ sessionKey, message, typed, attachments }) => ({
    sessionKey,
    text: typed || (attachments[0]?.fileName ?? ""),
    sentAt: sentAt(message),
  }))
}

export const keptMessagesOf = (sessionKey: string): KeptMessage[] =>
  [...values.values()].filter(kept => kept.sessionKey === sessionKey)

export function keepMessage(kept: KeptMessage): void {
  values.set(kept.message.id, kept)
  changed()
}

export function changeKeptMessage(id: string, change: Partial<KeptMessage>): void {
  const kept = values.get(id)
  if (kept) keepMessage({ ...kept, ...change })
}

export function forgetMessage(id: string): void {
  if (values.delete(id)) changed()
}
