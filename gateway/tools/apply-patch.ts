import { existsSync, readFileSync, rmSync } from "node:fs"
import { z } from "zod"
import { parsePatch } from "./patch-grammar.ts"
import { type Files, planPatch } from "./patch-plan.ts"
import { storableText, unreadableReason } from "./replaced-text.ts"
import { type SeenFiles, seenFile } from "./seen-files.ts"
import { modeOf, readEditableText, requireWritable, saveFile } from "./text-file.ts"
import { changedFiles, defineTool, type FileCounts } from "./tool.ts"

const example = `*** Begin Patch
*** Update File: src/a.txt
@@
 a line that stays
-a line that goes
+a line that comes
*** Add File: b.txt
+its text
*** Delete File: c.txt
*** End Patch`

export const applyPatch = defineTool({
  name: "apply_patch",
  description:
    `Changes several files at once: all of them or, if something does not fit, none. Form of the patch:\n${example}\n` +
    `"*** Move to: <path>" below an update's header renames the file. No empty lines between the files. ` +
    "The lines of a change have to fit in one place alone: take enough of them, or put a whole line from above behind @@.",
  input: z.object({ input: z.string() }),
  kind: "edit",
  title: ({ input }) => {
    const count = paths(input).length
    return `${count} ${count === 1 ? "file" : "files"}`
  },
  paths: ({ input }) => paths(input),
  writes: true,
  check({ input }, context) {
    const { replaced } = planPatch(parsePatch(input), context)
    return [...replaced.values()].includes(undefined) ? unreadableReason : undefined
  },
  async run({ input }, context) {
    const hunks = parsePatch(input)
    const { files, replaced } = planPatch(hunks, context)
    const { counts, seen } = writeAll(files)
    const done = { add: "Added", delete: "Deleted", update: "Changed" }
    const text = hunks.map(({ kind, path }) => `${done[kind]} ${path}`).join("\n")
    const before = [...replaced].map(([path, old]) => [path, storableText(old) ?? null])
    return changedFiles(text, counts, { seen, ...(before.length && { before: Object.fromEntries(before) }) })
  },
})

/** Returns the paths in a patch, or [] if it can't be parsed: then the call itself reports the error. */
function paths(input: string): string[] {
  try {
    const named = parsePatch(input).flatMap(hunk =>
      hunk.kind === "update" && hunk.movePath !== undefined ? [hunk.path, hunk.movePath] : [hunk.path],
    )
    return [...new Set(named)]
  } catch {
    return []
  }
}

type Content = { text: string | Buffer; mode?: number; before?: string }

/** Writes all files. If one fails, restores what was there. */
function writeAll(files: Files): { counts: FileCounts; seen: SeenFiles } {
  const counts = { added: 0, modified: 0, deleted: 0 }
  const seen: SeenFiles = {}
  const before = new Map<string, Content | null>()
  for (const path of files.keys()) requireWritable(path)
  try {
    for (const [path, content] of files) {
      const old = existsSync(path) ? { text: readFileSync(path), mode: modeOf(path) } : null
      put(path, content)
      before.set(path, old)
      if (content) Object.assign(seen, seenFile(path, content.restOf))
      counts[!content ? "deleted" : old ? "modified" : "added"]++
    }
    return { counts, seen }
  } catch (error) {
    for (const [path, content] of before) {
      try {
        put(path, content)
      } catch {}
    }
    throw error
  }
}

function put(path: string, content: Content | null) {
  const before = content?.before
  const isAsRead = before === undefined ? undefined : (target: string) => readEditableText(target) === before
  if (content) saveFile(path, content.text, content.mode, isAsRead)
  else rmSync(path, { force: true })
}
