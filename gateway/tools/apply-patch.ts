import { existsSync, readFileSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { z } from "zod"
import { inSameFolder } from "../core/files/preserve-ownership.ts"
import { parsePatch } from "./patch-grammar.ts"
import { type Files, planPatch } from "./patch-plan.ts"
import { storableText, unreadableReason } from "./replaced-text.ts"
import { type SeenFiles, seenFile } from "./seen-files.ts"
import { modeOf, readEditableText, requireWritable, saveFile } from "./text-file.ts"
import { changedFiles, defineTool, type FileCounts, type ToolContext } from "./tool.ts"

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
    const { counts, seen } = writeAll(files, context)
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
function writeAll(files: Files, context: ToolContext): { counts: FileCounts; seen: SeenFiles } {
  const counts = { added: 0, modified: 0, deleted: 0 }
  const seen: SeenFiles = {}
  const before = new Map<string, Content | null>()
  for (const path of files.keys()) requireWritable(path)
  try {
    for (const [path, content] of files) {
      const old = existsSync(path) ? { text: readFileSync(path), mode: modeOf(path) } : null
      put(path, content, context)
      before.set(path, old)
      if (content) Object.assign(seen, seenFile(path, content.restOf))
      counts[!content ? "deleted" : old ? "modified" : "added"]++
    }
    return { counts, seen }
  } catch (error) {
    for (const [path, content] of before) {
      try {
        put(path, content, context)
      } catch {}
    }
    throw error
  }
}

function put(path: string, content: Content | null, { mayChange }: ToolContext) {
  if (!content) return remove(path, mayChange)
  const { text, mode, before } = content
  const isAsRead = (target: string) =>
    mayChange(target) && (before === undefined || readEditableText(target) === before)
  saveFile(path, text, mode, isAsRead)
}

function remove(path: string, mayChange: ToolContext["mayChange"]) {
  inSameFolder(dirname(path), folder => {
    const target = join(folder, basename(path))
    if (!mayChange(target))
      throw new Error(`${path} has just been replaced by somebody else, and was left so.`)
    rmSync(target, { force: true })
  })
}
