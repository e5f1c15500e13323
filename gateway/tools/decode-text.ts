import { isUtf8 } from "node:buffer"
import { createRequire } from "node:module"

const require = createRequire(import.meta.url)

/** Stands in front of some texts, mostly from Windows. It belongs to the file, not to its first line. */
export const byteOrderMark = "\uFEFF"

export const withoutByteOrderMark = (text: string) => (text.startsWith(byteOrderMark) ? text.slice(1) : text)

/** The `encoding` of a UTF-8 text that was truncated or joined, and has lost letters. */
export const damagedUtf8 = "damaged UTF-8"

/** Decodes a text. Returns undefined for a binary file. Any encoding but UTF-8 and UTF-16 is a guess. */
export function decodeText(bytes: Buffer): { text: string; encoding: string } | undefined {
  const utf16 = utf16Of(bytes)
  if (utf16) {
    const text = new TextDecoder(utf16).decode(bytes)
    return text.includes("\0") ? undefined : { text, encoding: "UTF-16" }
  }
  if (isBinary(bytes)) return undefined
  if (isUtf8(bytes)) return { text: bytes.toString("utf8"), encoding: "UTF-8" }
  // Loaded on demand: few texts need it, and loading takes a while.
  const { guessEncoding } = require("./guess-encoding.ts") as typeof import("./guess-encoding.ts")
  const encoding = guessEncoding(bytes)
  return {
    text: new TextDecoder(encoding).decode(bytes),
    encoding: encoding === "UTF-8" ? damagedUtf8 : encoding,
  }
}

/**
 * Detects UTF-16, which Windows calls "Unicode text", by its byte order mark. Without one, it looks like a binary file.
 */
function utf16Of([first, second]: Buffer): string | undefined {
  if (first === 0xff && second === 0xfe) return "utf-16le"
  if (first === 0xfe && second === 0xff) return "utf-16be"
  return undefined
}

/** Checks for a PDF, too, which can begin with pages of readable code. */
const isBinary = (bytes: Buffer) =>
  bytes.subarray(0, 8000).includes(0) || bytes.subarray(0, 5).toString("latin1") === "%PDF-"

/**
 * iconv's names for the Windows variants of these encodings. Its own Shift_JIS and EUC-KR have fewer letters, and
 * Shift_JIS has "¥" in place of "\".
 */
const namesForIconv: Record<string, string> = { Shift_JIS: "CP932", "EUC-KR": "CP949" }

/** Returns instructions for a model: how to change a text that isn't UTF-8 without ruining it. */
export function conversionAdvice(encoding: string): string {
  if (encoding === damagedUtf8)
    return "It has damaged letters. Change it with sed, which leaves them as they are."
  const others = encoding === "UTF-16" ? "" : ", or from another encoding if its letters are wrong then"
  return (
    `Convert it into a new file: \`iconv -f ${namesForIconv[encoding] ?? encoding} -t UTF-8 OLD > NEW\`${others}. To ` +
    "change it, change the new file, convert that back into a third one, and copy that over the old one only if iconv " +
    "reported no error."
  )
}
