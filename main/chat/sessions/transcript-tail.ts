/*
 * Reads the last message records of a transcript by loading a window at the end of the file and
 * parsing its lines backwards. If the window holds too few messages, a window of twice the size is
 * read afresh, until there are enough, the file is covered or the size limit is reached.
 */
import { type FileHandle, open } from "node:fs/promises"
import { parseMessageRecord, type TranscriptRecord } from "./transcript-record.ts"

const minWindowBytes = 256 * 1024
const bytesPerRecord = 2048
const maxWindowBytes = 8 * 1024 * 1024
const maxLines = 5000
const maxRecords = 1000

/**
 * Returns the last messages, the oldest first. Reads only the end of the file, so that a long transcript takes little
 * time.
 */
export async function readTranscriptTail(path: string, limit: number): Promise<TranscriptRecord[]> {
  // At least 1 and at most 1000 records: a limit of 0.5 gives 1, and 5000 gives 1000.
  const count = Math.min(maxRecords, Math.max(1, Math.floor(limit)))
  const file = await open(path)
  try {
    const { size } = await file.stat()
    // For 200 records this is 409,600 bytes; for 100 it is the minimum of 262,144, unless the file
    // is smaller.
    let window = Math.min(size, Math.max(minWindowBytes, count * bytesPerRecord))
    while (true) {
      // The window can start inside a multi-byte character, but that garbles only the first line,
      // which is dropped.
      const lines = (await readFrom(file, size - window, window)).split("\n")
      const isWhole = window === size
      // The first line may be truncated.
      if (!isWhole) lines.shift()
      const records = lastRecords(lines, count)
      if (records.length === count || isWhole || window >= maxWindowBytes) return records
      window = Math.min(size, window * 2)
    }
  } finally {
    await file.close()
  }
}

async function readFrom(file: FileHandle, position: number, length: number): Promise<string> {
  const bytes = Buffer.alloc(length)
  let done = 0
  while (done < length) {
    const { bytesRead } = await file.read(bytes, done, length - done, position + done)
    // The file may have become shorter since its size was read; without this, the loop would never
    // end.
    if (!bytesRead) break
    done += bytesRead
  }
  return bytes.toString("utf8", 0, done)
}

function lastRecords(lines: string[], count: number): TranscriptRecord[] {
  const records: TranscriptRecord[] = []
  let examined = 0
  for (let at = lines.length - 1; at >= 0 && records.length < count; at--) {
    const line = lines[at]!
    if (!line.trim()) continue
    if (++examined > maxLines) break
    const record = parseMessageRecord(line)
    if (record) records.push(record)
  }
  return records.reverse()
}
