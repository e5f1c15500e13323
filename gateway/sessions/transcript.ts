import {
  closeSync,
  fdatasyncSync,
  fstatSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readSync,
  writeSync,
} from "node:fs"
import { dirname } from "node:path"
import type { Message, PromptBlock } from "../protocol/messages.ts"
import { changeSummary, readEntry, sessionsDir } from "./index-file.ts"
import { parseSessionKey } from "./session-key.ts"
import { summaryFields } from "./summary.ts"
import { holdRecordsOf, isQuicklyReadable, recordsOf, transcriptPathIn } from "./transcript-file.ts"

export type MessageRecord = { id: string; timestamp: string; message: Message; prompt?: PromptBlock[] }

/** A line of a transcript. Only the gateway uses types other than "message". */
export type TranscriptRecord =
  | ({ type: "message" } & MessageRecord)
  /** A prompt that is queued behind another run of its chat. It is written again as a message when its turn comes. */
  | ({ type: "waiting" } & MessageRecord)
  /** Written before the tool call with this id changes anything. If it has no result, it may have taken effect. */
  | { type: "begun"; id: string; timestamp: string }
  /** A summary. Requests to the model begin with the last one, and the messages above it are only for the reader. */
  | { type: "compaction"; id: string; timestamp: string; summary: string; [field: string]: unknown }

const timeUpdateIntervalMs = 60_000

/** Thrown if something writes to a chat that the user has deleted. */
export class SessionGone extends Error {
  constructor(sessionKey: string) {
    super(`The chat ${sessionKey} was deleted`)
  }
}

/** Returns the path of a chat's transcript, or undefined if the chat has no entry in the index. */
export function transcriptPath(sessionKey: string): string | undefined {
  const entry = readEntry(sessionKey)
  return entry && transcriptPathIn(sessionsDir(parseSessionKey(sessionKey).agentId), entry)
}

/** Appends a record to a transcript. Throws `SessionGone` if the session has no index entry (see `ensureEntry`). */
export function appendRecord(sessionKey: string, record: TranscriptRecord) {
  const path = transcriptPath(sessionKey)
  if (!path) throw new SessionGone(sessionKey)
  mkdirSync(dirname(path), { recursive: true })
  const file = openSync(path, "a+", 0o600)
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    if (size > 0) readSync(file, last, 0, 1, size - 1)
    // A full disk can have truncated the last record. This one must not continue its line.
    const start = size > 0 && last[0] !== 10 ? "\n" : ""
    const line = Buffer.from(`${start}${JSON.stringify(record)}\n`)
    for (let done = 0; done < line.length; ) done += writeSync(file, line, done)
    if (!needsFlush(record)) return
    fdatasyncSync(file)
    // The name of a new file is part of its folder, which needs a flush of its own.
    if (size === 0) flushFolder(dirname(path))
  } finally {
    closeSync(file)
  }
}

function flushFolder(path: string) {
  let folder: number | undefined
  try {
    folder = openSync(path, "r")
    fsyncSync(folder)
  } catch {
    // Windows and some network drives don't support this.
  } finally {
    if (folder !== undefined) closeSync(folder)
  }
}

/**
 * Whether a record must be on disk before anybody is notified of it: prompts, replies and changes. Steps that only read
 * can be repeated. They mostly need no flush of their own, since that of the next record includes them.
 */
const needsFlush = (record: TranscriptRecord) =>
  record.type !== "message" ||
  record.message.role === "user" ||
  (record.message.role === "assistant" && !record.message.content.some(({ type }) => type === "toolCall"))

const recordOf = (message: Message, prompt?: PromptBlock[]): MessageRecord => {
  const timestamp = new Date(message.timestamp).toISOString()
  return { id: message.id, timestamp, message, ...(prompt && { prompt }) }
}

/** Stores a queued prompt, so that no crash loses it. */
export const appendQueuedPrompt = (sessionKey: string, message: Message, prompt?: PromptBlock[]) =>
  appendRecord(sessionKey, { type: "waiting", ...recordOf(message, prompt) })

/** Appends a message, and updates the title, preview and time in the session index. */
export function appendMessage(sessionKey: string, message: Message, prompt?: PromptBlock[]) {
  appendRecord(sessionKey, { type: "message", ...recordOf(message, prompt) })
  const entry = readEntry(sessionKey)
  if (!entry) return
  const summary = summaryFields(entry, message, prompt)
  // An update of the time alone can wait: a run may call hundreds of tools, and each update writes the whole index.
  if (!summary.lastMessagePreview && Date.now() - entry.updatedAt < timeUpdateIntervalMs) return
  changeSummary(sessionKey, summary)
}

/** Returns all records, oldest first, or [] if there is no transcript. The array can grow with the file. */
export function readRecords(sessionKey: string): readonly TranscriptRecord[] {
  const path = transcriptPath(sessionKey)
  return path ? recordsOf(path) : []
}

/** Whether a session's records are cached, or few enough to be read in one piece. */
export function isQuicklyRead(sessionKey: string): boolean {
  const path = transcriptPath(sessionKey)
  return !path || isQuicklyReadable(path)
}

/**
 * Reads the records without blocking anything else. They stay in memory until the returned function is called. Without
 * that, a caller that needs them repeatedly would read a long transcript each time.
 */
export async function holdRecords(sessionKey: string): Promise<() => void> {
  const path = transcriptPath(sessionKey)
  return path ? await holdRecordsOf(path) : () => {}
}

/** Loads a session's records, of which there can be many, and then calls `work`. */
export async function withRecords<T>(sessionKey: string, work: () => T | Promise<T>): Promise<T> {
  const release = await holdRecords(sessionKey)
  try {
    return await work()
  } finally {
    release()
  }
}

export const readMessages = (sessionKey: string): Message[] => messagesIn(readRecords(sessionKey))

const messagesIn = (records: readonly TranscriptRecord[]): Message[] =>
  messageRecordsIn(records).map(({ message }) => message)

export const messageRecordsIn = (records: readonly TranscriptRecord[]): MessageRecord[] =>
  records.flatMap(record => (record.type === "message" && record.message ? [record] : []))

/** Whether a message is a notice, which reports an image that was generated in the background. */
export const isNotice = (message: object) => "provenance" in message

/** Returns the messages without notices of generated images. */
export const messagesWithoutNotices = (records: readonly TranscriptRecord[]) =>
  messagesIn(records).filter(message => !isNotice(message))

/** Returns the ids of the tool calls that may have changed something. */
export const startedCallsIn = (records: readonly TranscriptRecord[]) =>
  new Set(records.flatMap(record => (record.type === "begun" ? [record.id] : [])))

/** Returns the queued prompts, which aren't among the messages yet. */
export function queuedPromptsIn(records: readonly TranscriptRecord[]): MessageRecord[] {
  const waiting = new Map<string, MessageRecord>()
  const completed = new Set<string>()
  let newest = ""
  for (const record of records) {
    // The application resends a prompt whose response was lost. A completed one, or the newest, already has its place.
    const isPlaced = record.id === newest || completed.has(record.id)
    if (record.type === "waiting" && !isPlaced) waiting.set(record.id, record)
    if (record.type !== "message") continue
    waiting.delete(record.id)
    if (!record.message || isNotice(record.message)) continue
    if (record.message.role === "user") newest = record.id
    if (record.message.role === "assistant" && record.message.stopReason === "stop") completed.add(newest)
  }
  return [...waiting.values()]
}
