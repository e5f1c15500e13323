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
import { holdRecordsOf, isSoonReadFrom, recordsOf, transcriptOf } from "./transcript-file.ts"

export type MessageRecord = { id: string; timestamp: string; message: Message; prompt?: PromptBlock[] }

/** One line of a transcript. Types other than "message" are for this program alone. */
export type TranscriptRecord =
  | ({ type: "message" } & MessageRecord)
  /** A prompt that waits for another run of its chat. Once it has its place it stands here again as a message. */
  | ({ type: "waiting" } & MessageRecord)
  /** The call of this id was about to change something: without a result it may have done so. */
  | { type: "begun"; id: string; timestamp: string }
  /** Requests begin after the last one of these; the messages above it stay for the reader. */
  | { type: "compaction"; id: string; timestamp: string; summary: string; [field: string]: unknown }

const timeMayWaitMs = 60_000

/** The user deleted the chat while something still wanted to write to it. */
export class SessionGone extends Error {
  constructor(sessionKey: string) {
    super(`The chat ${sessionKey} was deleted`)
  }
}

export function transcriptPath(sessionKey: string): string | undefined {
  const entry = readEntry(sessionKey)
  return entry && transcriptOf(sessionsDir(parseSessionKey(sessionKey).agentId), entry)
}

/** Appends a record. Throws `SessionGone` when the session has no index entry (see `ensureEntry`). */
export function appendRecord(sessionKey: string, record: TranscriptRecord) {
  const path = transcriptPath(sessionKey)
  if (!path) throw new SessionGone(sessionKey)
  mkdirSync(dirname(path), { recursive: true })
  const file = openSync(path, "a+", 0o600)
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    if (size > 0) readSync(file, last, 0, 1, size - 1)
    // An append that a full disk stopped half way must not swallow this record too.
    const start = size > 0 && last[0] !== 10 ? "\n" : ""
    const line = Buffer.from(`${start}${JSON.stringify(record)}\n`)
    for (let done = 0; done < line.length; ) done += writeSync(file, line, done)
    if (!outlivesPowerCut(record)) return
    fdatasyncSync(file)
    // The name of a new file stands in its folder.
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
    // Windows and some network drives don't know that.
  } finally {
    if (folder !== undefined) closeSync(folder)
  }
}

/**
 * What was asked, answered or changed is on the disk before anybody hears of it. Steps that only read can be done again,
 * and mostly need no flush of their own: each takes along what was appended before.
 */
const outlivesPowerCut = (record: TranscriptRecord) =>
  record.type !== "message" ||
  record.message.role === "user" ||
  (record.message.role === "assistant" && !record.message.content.some(({ type }) => type === "toolCall"))

const recordOf = (message: Message, prompt?: PromptBlock[]): MessageRecord => {
  const timestamp = new Date(message.timestamp).toISOString()
  return { id: message.id, timestamp, message, ...(prompt && { prompt }) }
}

/** For a prompt that cannot have its place yet, so that no crash loses it. */
export const appendWaiting = (sessionKey: string, message: Message, prompt?: PromptBlock[]) =>
  appendRecord(sessionKey, { type: "waiting", ...recordOf(message, prompt) })

/** Appends a message and keeps the title, the preview and the time of the index entry up to date. */
export function appendMessage(sessionKey: string, message: Message, prompt?: PromptBlock[]) {
  appendRecord(sessionKey, { type: "message", ...recordOf(message, prompt) })
  const entry = readEntry(sessionKey)
  if (!entry) return
  const summary = summaryFields(entry, message, prompt)
  // A run may call hundreds of tools, and each second with a change writes the whole list: the time alone can wait.
  if (!summary.lastMessagePreview && Date.now() - entry.updatedAt < timeMayWaitMs) return
  changeSummary(sessionKey, summary)
}

/** All records, oldest first; none when the session has no transcript. The list grows with the file. */
export function readRecords(sessionKey: string): readonly TranscriptRecord[] {
  const path = transcriptPath(sessionKey)
  return path ? recordsOf(path) : []
}

/** Whether a session's records are at hand, or few enough to be read by the way. */
export function isSoonRead(sessionKey: string): boolean {
  const path = transcriptPath(sessionKey)
  return !path || isSoonReadFrom(path)
}

/**
 * Reads the records while others are answered. They stay in memory until the answered function is called: whoever
 * needs them again and again would read a long transcript anew each time.
 */
export async function holdRecords(sessionKey: string): Promise<() => void> {
  const path = transcriptPath(sessionKey)
  return path ? await holdRecordsOf(path) : () => {}
}

/** Does something with the records of a chat that nobody may have read yet. */
export async function withRecords<T>(sessionKey: string, work: () => T | Promise<T>): Promise<T> {
  const letGo = await holdRecords(sessionKey)
  try {
    return await work()
  } finally {
    letGo()
  }
}

export const readMessages = (sessionKey: string): Message[] => messagesIn(readRecords(sessionKey))

export const messagesIn = (records: readonly TranscriptRecord[]): Message[] =>
  placedIn(records).map(({ message }) => message)

export const placedIn = (records: readonly TranscriptRecord[]): MessageRecord[] =>
  records.flatMap(record => (record.type === "message" && record.message ? [record] : []))

export const isNotice = (message: object) => "provenance" in message

/** The questions and what was done for them, without what finished tasks told in between. */
export const turnsIn = (records: readonly TranscriptRecord[]) =>
  messagesIn(records).filter(message => !isNotice(message))

/** The ids of the calls that may have changed something. */
export const begunIn = (records: readonly TranscriptRecord[]) =>
  new Set(records.flatMap(record => (record.type === "begun" ? [record.id] : [])))

/** The prompts that have no place among the messages yet. */
export function waitingIn(records: readonly TranscriptRecord[]): MessageRecord[] {
  const waiting = new Map<string, MessageRecord>()
  const answered = new Set<string>()
  let newest = ""
  for (const record of records) {
    // One that comes again, since its answer was lost on the way, has its place already.
    const isPlaced = record.id === newest || answered.has(record.id)
    if (record.type === "waiting" && !isPlaced) waiting.set(record.id, record)
    if (record.type !== "message") continue
    waiting.delete(record.id)
    if (!record.message || isNotice(record.message)) continue
    if (record.message.role === "user") newest = record.id
    if (record.message.role === "assistant" && record.message.stopReason === "stop") answered.add(newest)
  }
  return [...waiting.values()]
}
