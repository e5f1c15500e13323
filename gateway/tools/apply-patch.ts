import { existsSync, readFileSync, renameSync, rmSync } from "node:fs"
import { basename, dirname, join } from "node:path"
import { z } from "zod"
import { inSameFolder } from "../core/files/in-same-folder.ts"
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

/** Writes all files, and then deletes the others. If one fails, restores what was there. */
function writeAll(files: Files, context: ToolContext): { counts: FileCounts; seen: SeenFiles } {
  const counts = { added: 0, modified: 0, deleted: 0 }
  const seen: SeenFiles = {}
  const before = new Map<string, Content | null>()
  const deleted: string[] = []
  for (const path of files.keys()) requireWritable(path)
  try {
    for (const [path, content] of files) {
      if (!content) {
        deleted.push(path)
        continue
      }
      const old = existsSync(path) ? { text: readFileSync(path), mode: modeOf(path) } : null
      put(path, content, context)
      before.set(path, old)
      Object.assign(seen, seenFile(path, content.restOf))
      counts[old ? "modified" : "added"]++
    }
    // A patch can also delete what only its own earlier lines have added.
    removeAll(deleted.filter(existsSync), context)
    return { counts: { ...counts, deleted: deleted.length }, seen }
  } catch (error) {
    const changed = [...before].flatMap(([path, content]) => (restore(path, content, context) ? [] : [path]))
    if (changed.length)
      (error as Error).message +=
        ` These had been written before, and could not be restored: ${changed.join(", ")}`
    throw error
  }
}

function put(path: string, { text, mode, before }: Content, { mayChange }: ToolContext) {
  const isAsRead = (target: string) =>
    mayChange(target) && (before === undefined || readEditableText(target) === before)
  saveFile(path, text, mode, isAsRead)
}

function restore(path: string, content: Content | null, context: ToolContext): boolean {
  try {
    if (content) put(path, content, context)
    else removeAll([path], context)
    return true
  } catch {
    return false
  }
}

/**
 * Deletes all files or, if one fails, none: each is first renamed, in a folder that stays open. Written again by its
 * path, its text would be lost if a colleague has put a link in the place of the folder (a race).
 */
function removeAll([path, ...others]: string[], context: ToolContext) {
  if (path === undefined) return
  inSameFolder(dirname(path), folder => {
    const file = join(folder, basename(path))
    const renamed = join(folder, `.${process.pid}-${others.length}.tmp`)
    if (!context.mayChange(file))
      throw new Error(`${path} has just been replaced by somebody else, and was left so.`)
    renameSync(file, renamed)
    try {
      removeAll(others, context)
    } catch (error) {
      renameSync(renamed, file)
      throw error
    }
    rmSync(renamed)
  })
}
