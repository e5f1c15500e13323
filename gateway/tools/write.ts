import { existsSync } from "node:fs"
import { z } from "zod"
import { byteOrderMark } from "./decode-text.ts"
import { resolvePath } from "./paths.ts"
import { rejectPlaceholders } from "./placeholder-comments.ts"
import { replacedText, storableText, unreadableReason, withFormatOf } from "./replaced-text.ts"
import { seenFile } from "./seen-files.ts"
import { rejectOtherEncoding, saveFile } from "./text-file.ts"
import { changedFiles, defineTool } from "./tool.ts"

/** Excel on Windows takes a CSV file without a byte order mark for an old encoding, and shows 姓名 as 濮撳悕. */
const aboutExcel = (separator: number) =>
  ". Excel garbles its letters without U+FEFF before the first word: add it with edit if people will open the file there. " +
  `soffice garbles them without --infilter=CSV:${separator},34,76,1`
/** Seen with a list of Chinese invoices: the 20 digits of each number became 2.53320000001235E+19. */
const aboutLongNumbers = (separator: number) =>
  ". Excel and soffice keep only 15 digits of a number. If people will open the file, write longer ones as " +
  `="12345". For soffice, leave them and add --infilter="CSV:${separator},34,76,1,2/2": it reads column 2 as text (2/2)`

function spreadsheetNotes(file: string, text: string): string {
  if (!/\.csv$/i.test(file)) return ""
  const isGarbled = /[^\0-\x7f]/.test(text) && !text.startsWith(byteOrderMark)
  const isRounded = /(^|[,;\t])"?\d{16,}"?([,;\t\r]|$)/m.test(text)
  // With a wrong separator, soffice puts each line into a single cell.
  const separator = /[,;\t]/.exec(text)?.[0].charCodeAt(0) ?? 44
  return (isGarbled ? aboutExcel(separator) : "") + (isRounded ? aboutLongNumbers(separator) : "")
}

export const write = defineTool({
  name: "write",
  description:
    "Writes a text file, and its folders. What stood in the file before is replaced: read all of it first.",
  input: z.object({ path: z.string(), content: z.string() }),
  kind: "edit",
  title: input => input.path,
  paths: input => [input.path],
  writes: true,
  check({ path, content }, context) {
    const file = resolvePath(path, context.cwd)
    const before = replacedText(file, context)
    if (before) rejectPlaceholders(before, content)
    if (before !== undefined) return undefined
    rejectOtherEncoding(file)
    return unreadableReason
  },
  async run({ path, content }, context) {
    const file = resolvePath(path, context.cwd)
    const isNew = !existsSync(file)
    // Checked again: the file may have changed while the user was asked.
    const before = replacedText(file, context)
    const text = withFormatOf(before, content)
    const isAsRead = (target: string) => context.mayChange(target) && replacedText(target, context) === before
    saveFile(file, text, undefined, isAsRead)
    const form = text.startsWith(byteOrderMark) ? "its byte order mark and line ends" : "CRLF line ends"
    const note = text === content ? "" : `, with ${form} as before`
    return changedFiles(
      `Wrote ${Buffer.byteLength(text)} bytes to ${file}${note}${isNew ? spreadsheetNotes(file, text) : ""}`,
      isNew ? { added: 1 } : { modified: 1 },
      { seen: seenFile(file), ...(!isNew && { before: storableText(before) }) },
    )
  },
})
