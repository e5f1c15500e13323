import { existsSync } from "node:fs"
import { z } from "zod"
import { byteOrderMark } from "./decode-text.ts"
import { resolvePath } from "./paths.ts"
import { rejectPlaceholders } from "./placeholder-comments.ts"
import { replacedText, storableText, unreadableReason, withFormatOf } from "./replaced-text.ts"
import { seenFile } from "./seen-files.ts"
import { saveFile } from "./text-file.ts"
import { changedFiles, defineTool } from "./tool.ts"

/** Excel on Windows takes a CSV file without a byte order mark for an old encoding, and shows 姓名 as 濮撳悕. */
const aboutExcel =
  ". Excel garbles its letters: if people will open it there, put U+FEFF before its first word with edit"
const isForExcel = (file: string, text: string) =>
  /\.csv$/i.test(file) && /[^\0-\x7f]/.test(text) && !text.startsWith(byteOrderMark)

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
    const before = replacedText(resolvePath(path, context.cwd), context)
    if (before) rejectPlaceholders(before, content)
    return before === undefined ? unreadableReason : undefined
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
      `Wrote ${Buffer.byteLength(text)} bytes to ${file}${note}${isNew && isForExcel(file, text) ? aboutExcel : ""}`,
      isNew ? { added: 1 } : { modified: 1 },
      { seen: seenFile(file), ...(!isNew && { before: storableText(before) }) },
    )
  },
})
