import { isUtf8 } from "node:buffer"
import { chineseText } from "./chinese-text.ts"

/** Stands in front of some texts, mostly from Windows: it belongs to the file and not to its first line. */
export const byteOrderMark = "\uFEFF"

export const withoutMark = (text: string) => (text.startsWith(byteOrderMark) ? text.slice(1) : text)

type Encoding = "UTF-8" | "UTF-16" | "GB18030" | "another"

/** What a file says in words; nothing for a binary file. In "another" encoding only the plain letters are right. */
export function decodeText(bytes: Buffer): { text: string; encoding: Encoding } | undefined {
  const utf16 = utf16Of(bytes)
  if (utf16) {
    const text = new TextDecoder(utf16).decode(bytes)
    return text.includes("\0") ? undefined : { text, encoding: "UTF-16" }
  }
  if (isBinary(bytes)) return undefined
  if (isUtf8(bytes)) return { text: bytes.toString("utf8"), encoding: "UTF-8" }
  const chinese = chineseText(bytes)
  if (chinese) return { text: chinese, encoding: "GB18030" }
  return { text: bytes.toString("utf8"), encoding: "another" }
}

/** Windows calls it "Unicode text". Without its mark it can't be told from a binary file. */
function utf16Of([first, second]: Buffer): string | undefined {
  if (first === 0xff && second === 0xfe) return "utf-16le"
  if (first === 0xfe && second === 0xff) return "utf-16be"
  return undefined
}

/** A PDF can begin with pages of readable code. */
const isBinary = (bytes: Buffer) =>
  bytes.subarray(0, 8000).includes(0) || bytes.subarray(0, 5).toString("latin1") === "%PDF-"

/** How a model comes by all letters of a text that isn't UTF-8, and changes it without ruining it. */
export function howToConvert(encoding: Encoding): string {
  const [from, others] =
    encoding === "another"
      ? ["WINDOWS-1252", ", or another encoding if its letters are wrong then (Chinese: GB18030)"]
      : [encoding, ""]
  return (
    `Convert it into a new file: \`iconv -f ${from} -t UTF-8 OLD > NEW\`${others}. To change it, change the new ` +
    "file, convert that back into a third one, and copy that over the old one only if iconv reported no error."
  )
}
