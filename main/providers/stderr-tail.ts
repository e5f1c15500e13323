import { StringDecoder } from "node:string_decoder"
import { redactDiagnosticText } from "./redact-diagnostic.ts"

const lineEnd = /\r\n|[\r\n\u2028\u2029]/
const truncationNotice = "[diagnostic line truncated]"

/**
 * Keeps the last `limit` characters of a process's error output, with secrets redacted. A line that is longer than that
 * is replaced as a whole, since half a secret couldn't be recognised. `onLine` is called with each line, also redacted.
 */
export function readStderrTail(limit: number, onLine?: (line: string) => void) {
  const byteLimit = Math.min(limit * 4, Number.MAX_SAFE_INTEGER)
  let decoder = new StringDecoder("utf8")
  let line = ""
  let isTooLong = false
  let tail = ""

  function endLine(): void {
    const text = (isTooLong ? truncationNotice : redactDiagnosticText(normalized(line))).slice(-limit)
    line = ""
    isTooLong = false
    if (!text) return
    tail = (tail ? `${tail} ${text}` : text).slice(-limit)
    onLine?.(text)
  }

  function feed(text: string): void {
    const pieces = text.split(lineEnd)
    for (const [index, piece] of pieces.entries()) {
      isTooLong ||= line.length + piece.length > limit
      line = (line + piece).slice(-limit)
      if (index < pieces.length - 1) endLine()
    }
  }

  /** Reads only the last bytes of a chunk. Up to the first line end among them, the line is incomplete. */
  function feedEndOf(chunk: Buffer): void {
    decoder = new StringDecoder("utf8")
    line = ""
    isTooLong = true
    let start = chunk.length - byteLimit
    while (start < chunk.length && (chunk[start]! & 0xc0) === 0x80) start++
    const text = decoder.write(chunk.subarray(start))
    const end = lineEnd.exec(text)
    if (!end) {
      decoder = new StringDecoder("utf8")
      return
    }
    endLine()
    feed(text.slice(end.index + end[0].length))
  }

  return {
    write(chunk: Buffer | string): void {
      if (typeof chunk === "string") feed(chunk.slice(-byteLimit))
      else if (chunk.length > byteLimit) feedEndOf(chunk)
      else feed(decoder.write(chunk))
    },

    /** Ends the last line and returns the tail. */
    flush(): string {
      feed(decoder.end())
      endLine()
      return tail
    },
  }
}

const normalized = (text: string) =>
  text
    .replace(/[\p{Cc}\u2028\u2029]+/gu, " ")
    .replace(/\s+/g, " ")
    .trim()
