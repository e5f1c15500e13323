import { byteOrderMark, withoutMark } from "./decode-text.ts"
import { lineEnding, shownText, versionOf } from "./text-file.ts"
import type { ToolContext } from "./tool.ts"

/** Characters of an old text that are kept beside the new one. */
const longestKept = 64 * 1024

export const unreadable = "exists already and cannot be read as text"

/**
 * What a call would replace: nothing when it is no text. Throws when this chat has not seen all of it as it stands
 * there.
 */
export function replacedText(file: string, { knownVersion }: ToolContext): string | undefined {
  const current = versionOf(file)
  const text = current ? shownText(file) : ""
  if (!text) return text
  const known = knownVersion(file)
  if (known === undefined)
    throw new Error(`${file} exists already: read all of it first, or change a part of it with edit.`)
  if (!known) throw new Error(`Only a part of ${file} was read: change it with edit.`)
  if (known !== current) throw new Error(`${file} has changed since you read it: read it again.`)
  return text
}

/** The new text with the line ends and the byte order mark of the old one. */
export const inFormOf = (before: string | undefined, content: string) =>
  withMarkOf(before, lineEnding(before ?? "") === "\r\n" ? content.replace(/\r?\n/g, "\r\n") : content)

/** A model is never shown the mark. Without it, Excel shows rubbish for the letters of a CSV. */
export const withMarkOf = (before: string | undefined, content: string) =>
  before?.startsWith(byteOrderMark) ? byteOrderMark + withoutMark(content) : content

/** For the page, which shows what has changed and can't read the file before it is written. */
export const keptText = (before: string | undefined) =>
  before !== undefined && before.length <= longestKept ? withoutMark(before) : undefined
