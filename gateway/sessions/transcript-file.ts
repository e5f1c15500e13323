import { closeSync, fstatSync, openSync, readSync, statSync } from "node:fs"
import { isAbsolute, join } from "node:path"
import { setImmediate } from "node:timers/promises"
import { log } from "../core/log.ts"
import type { SessionEntry } from "./index-file.ts"
import type { TranscriptRecord } from "./transcript.ts"

/** Bytes. Reading a piece blocks everything else, a whole one for some ten milliseconds. */
const maxPieceBytes = 1024 * 1024
/** Bytes. How much is kept from the end of the last read: if it is unchanged, the file has only grown. */
const seamSize = 1024

/**
 * Cache of a transcript up to `end`: a run reads its transcript again at each step, and it is only a few lines longer.
 */
type CachedTranscript = { inode: number; end: number; seam: Buffer; records: TranscriptRecord[] }

const emptyTranscript = () => ({ inode: 0, end: 0, seam: Buffer.alloc(0), records: [] })

/** By path. The garbage collector can remove all that aren't in `held`. */
const cachedTranscripts = new Map<string, WeakRef<CachedTranscript>>()
const held = new Set<{ reading: CachedTranscript }>()

function cachedTranscriptOf(path: string): CachedTranscript {
  const known = cachedTranscripts.get(path)?.deref()
  if (known) return known
  const cached = emptyTranscript()
  cachedTranscripts.set(path, new WeakRef(cached))
  return cached
}

/** Returns the path of a chat's transcript. */
export function transcriptPathIn(folder: string, { sessionId, sessionFile }: SessionEntry): string {
  const file = sessionFile ?? `${sessionId}.jsonl`
  return isAbsolute(file) ? file : join(folder, file)
}

/** Returns all records of a transcript, or [] if the file is missing. */
export function recordsOf(path: string): readonly TranscriptRecord[] {
  const cached = cachedTranscriptOf(path)
  let rest: string | undefined
  do rest = readNextPiece(path, cached)
  while (rest === undefined)
  return rest ? [...cached.records, ...parse(rest)] : cached.records
}

/** Returns all records of a transcript, or [] if it can't be read, since it must not hide the others. */
export function readableRecordsOf(path: string): readonly TranscriptRecord[] {
  try {
    return recordsOf(path)
  } catch (error) {
    log.error(`${path} cannot be read: ${(error as Error).message}`)
    return []
  }
}

/**
 * Reads a transcript in pieces, so that it blocks nothing else. Its records stay in memory until the returned function
 * is called.
 */
export async function holdRecordsOf(path: string): Promise<() => void> {
  const hold = { reading: cachedTranscriptOf(path) }
  const release = () => void held.delete(hold)
  held.add(hold)
  try {
    while (readNextPiece(path, hold.reading) === undefined) await setImmediate()
    return release
  } catch (error) {
    release()
    throw error
  }
}

/** Whether the unread part is short enough to be read in one piece. */
export const isQuicklyReadable = (path: string): boolean =>
  (statSync(path, { throwIfNoEntry: false })?.size ?? 0) - cachedTranscriptOf(path).end <= maxPieceBytes

/**
 * Reads the next piece. Returns undefined if there is more to read, otherwise the text after the last complete line.
 */
function readNextPiece(path: string, cached: CachedTranscript): string | undefined {
  const file = openIfThere(path)
  if (file === undefined) {
    Object.assign(cached, emptyTranscript())
    return ""
  }
  try {
    const { ino, size } = fstatSync(file)
    const { inode, end, seam } = cached
    const isOnlyLonger = ino === inode && end <= size && bytesOf(file, end - seam.length, end).equals(seam)
    if (!isOnlyLonger) Object.assign(cached, emptyTranscript(), { inode: ino })
    return takeLines(file, size, cached)
  } finally {
    closeSync(file)
  }
}

function takeLines(file: number, size: number, cached: CachedTranscript): string | undefined {
  const start = cached.end
  // Doubles the piece if it contains no complete line.
  for (let length = maxPieceBytes; ; length *= 2) {
    const bytes = bytesOf(file, start, Math.min(size, start + length))
    const whole = bytes.lastIndexOf("\n") + 1
    const isLast = start + length >= size
    if (!whole && !isLast) continue
    if (whole) {
      cached.end = start + whole
      cached.seam = bytesOf(file, Math.max(0, cached.end - seamSize), cached.end)
      for (const record of parse(bytes.toString("utf8", 0, whole))) cached.records.push(record)
    }
    return isLast ? bytes.toString("utf8", whole) : undefined
  }
}

function openIfThere(path: string): number | undefined {
  try {
    return openSync(path, "r")
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}

/** Returns fewer bytes if the file was truncated in the meantime. */
function bytesOf(file: number, from: number, to: number): Buffer {
  const bytes = Buffer.alloc(to - from)
  let length = 0
  while (length < bytes.length) {
    const count = readSync(file, bytes, length, bytes.length - length, from + length)
    if (count === 0) break
    length += count
  }
  return bytes.subarray(0, length)
}

/** Parses the lines of a transcript, and skips invalid ones. */
const parse = (text: string): TranscriptRecord[] =>
  text.split("\n").flatMap(line => {
    try {
      const record = JSON.parse(line) as TranscriptRecord | null
      return record && typeof record === "object" ? [record] : []
    } catch {
      return []
    }
  })
