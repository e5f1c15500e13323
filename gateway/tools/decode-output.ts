import { isUtf8 } from "node:buffer"
import { StringDecoder } from "node:string_decoder"
import { cutMiddle } from "./truncate-middle.ts"

const lost = "\uFFFD"
const longestLine = 64 * 1024
/** What a web page, its header or a feed says of itself, and `file -i` of a text. */
const declaration = /\b(?:charset|encoding)=["']?([\w:-]+)/gi

/**
 * Makes text of what a command prints, piece by piece. A line that is no UTF-8 is read in the encoding that was named
 * last: one output can hold several pages.
 */
export function outputDecoder() {
  /** The beginning of a character, or of a line that is no UTF-8. */
  let rest: Buffer = Buffer.alloc(0)
  let declared: TextDecoder | undefined
  /** The end of what was read, where the name of an encoding may have begun. */
  let before = ""

  function noteDeclaration(text: string) {
    const read = before + text
    before = read.slice(-50)
    const name = [...read.matchAll(declaration)].at(-1)?.[1]
    // In two bytes for each letter nothing could have been read so far.
    if (!name || /^utf-?16/i.test(name)) return
    try {
      declared = new TextDecoder(name)
    } catch {
      // Nothing that is known here, such as "binary".
    }
  }

  function decodeLine(line: Buffer): string {
    const text = new StringDecoder("utf8").write(line)
    noteDeclaration(text)
    return declared && !isUtf8(line) ? declared.decode(line) : text
  }

  return {
    write(bytes: Buffer): string {
      const all = Buffer.concat([rest, bytes])
      const text = new StringDecoder("utf8").write(all)
      if (!text.includes(lost)) {
        rest = all.subarray(Buffer.byteLength(text))
        noteDeclaration(text)
        return text
      }
      const lineStart = all.lastIndexOf("\n") + 1
      const end = all.length - lineStart > longestLine ? all.length : lineStart
      rest = all.subarray(end)
      return linesOf(all.subarray(0, end)).map(decodeLine).join("")
    },
    /** What is left when nothing more comes. */
    end: () => decodeLine(rest),
  }
}

const linesOf = (bytes: Buffer) =>
  bytes
    .toString("latin1")
    .split(/(?<=\n)/)
    .map(line => Buffer.from(line, "latin1"))

/** Without a word a model guesses the names in a text that can't be read, and a PDF or picture fills its window. */
export function tellLost(text: string): string {
  const count = text.split(lost).length - 1
  const others = text.match(/[^\0-\x7f\uFFFD]/g)?.length ?? 0
  // A few broken letters in a text that is UTF-8 otherwise.
  if (count <= others) return text
  const tellsNothing = count > text.length / 10 || /^%PDF-/m.test(text)
  return (
    "[This is not UTF-8: letters that show as � are lost. Use read on the file, after saving it to one if need be: " +
    `it says how to get the words.]\n${tellsNothing ? cutMiddle(text, 1000) : text}`
  )
}
