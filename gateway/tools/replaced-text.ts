import { byteOrderMark, withoutByteOrderMark } from "./decode-text.ts"
import { lineEnding, replaceableText, versionOf } from "./text-file.ts"
import type { ToolContext } from "./tool.ts"

/** Characters. The longest old text that is stored with the result of a call. */
const maxStoredLength = 64 * 1024

export const unreadableReason = "exists already and cannot be read as text"

/**
 * Returns the text that a call would replace, "" if there is no file, or undefined if the file isn't readable text.
 * Throws if this chat hasn't seen all of the current version.
 */
export function replacedText(file: string, { knownVersion }: ToolContext): string | undefined {
  const current = versionOf(file)
  const text = current ? replaceableText(file) : ""
  if (!text) return text
  const known = knownVersion(file)
  if (known === undefined)
    throw new Error(
      `${file} exists already: read all of it and write it in your next answer, or change a part of it with edit.`,
    )
  if (!known) throw new Error(`Only a part of ${file} was read: change it with edit.`)
  if (known !== current) throw new Error(`${file} has changed since you read it: read it again.`)
  return text
}

/** Returns the new text with the line endings and the byte order mark of the old one. */
export const withFormatOf = (before: string | undefined, content: string) =>
  withMarkOf(before, lineEnding(before ?? "") === "\r\n" ? content.replace(/\r?\n/g, "\r\n") : content)

/** Restores the byte order mark, which a model is never shown. Without it, Excel garbles the letters of a CSV file. */
export const withMarkOf = (before: string | undefined, content: string) =>
  before?.startsWith(byteOrderMark) ? byteOrderMark + withoutByteOrderMark(content) : content

/**
 * Returns the old text for the page, which shows what has changed, and can't read the file before it is replaced.
 * Undefined if it is too long.
 */
export const storableText = (before: string | undefined) =>
  before !== undefined && before.length <= maxStoredLength ? withoutByteOrderMark(before) : undefined
