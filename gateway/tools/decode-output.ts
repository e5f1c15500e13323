import { isUtf8 } from "node:buffer"
import { StringDecoder } from "node:string_decoder"
import { truncateMiddle } from "./truncate-middle.ts"

const replacementCharacter = "\uFFFD"
/** Bytes. A longer line is decoded in pieces. */
const maxLineBytes = 64 * 1024
/**
 * Finds the encoding that is declared by a web page, its HTTP header, a feed or the output of `file -i`:
 * `charset=gb2312`, `encoding="gb2312"`.
 */
const declaration = /\b(?:charset|encoding)=["']?([\w:-]+)/gi

/**
 * Decodes the output of a command, chunk by chunk. A line that isn't UTF-8 is decoded with the encoding that was
 * declared last: one output can contain several pages.
 */
export function outputDecoder() {
  /** The bytes of an incomplete character, or of an incomplete line that isn't UTF-8. */
  let rest: Buffer = Buffer.alloc(0)
  let declared: TextDecoder | undefined
  /** The end of the text so far, where a declaration may have begun. */
  let before = ""

  function rememberEncoding(text: string) {
    const read = before + text
    before = read.slice(-50)
    const name = [...read.matchAll(declaration)].at(-1)?.[1]
    // In UTF-16, the declaration itself would have been unreadable.
    if (!name || /^utf-?16/i.test(name)) return
    try {
      declared = new TextDecoder(name)
    } catch {
      // An unknown encoding, such as "binary".
    }
  }

  function decodeLine(line: Buffer): string {
    const text = new StringDecoder("utf8").write(line)
    rememberEncoding(text)
    return declared && !isUtf8(line) ? declared.decode(line) : text
  }

  return {
    write(bytes: Buffer): string {
      const all = Buffer.concat([rest, bytes])
      const text = new StringDecoder("utf8").write(all)
      if (!text.includes(replacementCharacter)) {
        rest = all.subarray(Buffer.byteLength(text))
        rememberEncoding(text)
        return text
      }
      const lineStart = all.lastIndexOf("\n") + 1
      const end = all.length - lineStart > maxLineBytes ? all.length : lineStart
      rest = all.subarray(end)
      const complete = all.subarray(0, end)
      // Line by line, a file of short lines would keep the gateway busy.
      const needsLines = declared || /charset|encoding/i.test(before + text)
      return (needsLines ? linesOf(complete) : [complete]).map(decodeLine).join("")
    },
    /** Returns the rest of the text, at the end of the output. */
    end: () => decodeLine(rest),
  }
}

const linesOf = (bytes: Buffer) =>
  bytes
    .toString("latin1")
    .split(/(?<=\n)/)
    .map(line => Buffer.from(line, "latin1"))

const aboutLostText =
  "[This is not UTF-8: letters that show as � are lost. Use read on the file, after saving it to one if need be: " +
  "it says how to get the words.]"
/** Seen with a zip file from a Chinese Windows: no other tool can open the files that unzip extracts from it. */
const aboutLostNames =
  "[unzip does not know the encoding of these names. Remove the files that it made, if any, and extract with Python's " +
  'zipfile.ZipFile(file, metadata_encoding="gbk"), or what fits the user\'s language.]'

/**
 * Adds a note if letters are lost: otherwise, a model guesses the names in a text that it can't read. Truncates a PDF
 * or an image, which would fill its context window.
 */
export function withLostTextNote(text: string): string {
  const count = text.split(replacementCharacter).length - 1
  const others = text.match(/[^\0-\x7f\uFFFD]/g)?.length ?? 0
  // A text in UTF-8 with a few broken letters.
  if (count <= others) return text
  const tellsNothing = count > text.length / 10 || /^%PDF-/m.test(text)
  const note = /^Archive: /m.test(text) ? aboutLostNames : aboutLostText
  return `${note}\n${tellsNothing ? truncateMiddle(text, 1000) : text}`
}
