import { existsSync } from "node:fs"
import { z } from "zod"
import { resolvePath } from "./paths.ts"
import { lineEnding, saveFile, shownText, versionOf } from "./text-file.ts"
import { changedFiles, defineTool, type ToolContext } from "./tool.ts"

/** Characters of an old text that are kept beside the new one. */
const longestKept = 64 * 1024

export const write = defineTool({
  name: "write",
  description:
    "Writes a text file, with its folders if needed. What stood in the file before is replaced: read it first.",
  input: z.object({ path: z.string(), content: z.string() }),
  kind: "edit",
  title: input => input.path,
  paths: input => [input.path],
  writes: true,
  check({ path }, context) {
    const before = replacedText(resolvePath(path, context.cwd), context)
    return before === undefined ? "exists already and cannot be read as text" : undefined
  },
  async run({ path, content }, context) {
    const file = resolvePath(path, context.cwd)
    const isNew = !existsSync(file)
    // Once more: it may have changed while the user was asked.
    const before = replacedText(file, context)
    const text = lineEnding(before ?? "") === "\r\n" ? content.replace(/\r?\n/g, "\r\n") : content
    saveFile(file, text)
    const note = text === content ? "" : ", with CRLF line ends as before"
    const result = changedFiles(
      `Wrote ${Buffer.byteLength(text)} bytes to ${file}${note}`,
      isNew ? { added: 1 } : { modified: 1 },
    )
    // The page shows what has changed. It can't read the file before it is written.
    const isKept = !isNew && before !== undefined && before.length <= longestKept
    return { ...result, details: { ...result.details, isWhole: true, ...(isKept && { before }) } }
  },
})

/** What a call would replace: nothing when it is no text. Throws when this chat has not seen it as it stands there. */
function replacedText(file: string, { knownVersion }: ToolContext): string | undefined {
  const current = versionOf(file)
  const text = current ? shownText(file) : ""
  if (!text) return text
  const known = knownVersion(file)
  if (!known)
    throw new Error(`${file} exists already: read all of it first, or change a part of it with edit.`)
  if (known !== current) throw new Error(`${file} has changed since you read it: read it again.`)
  return text
}
