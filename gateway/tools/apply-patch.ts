import { existsSync, readFileSync, rmSync } from "node:fs"
import { z } from "zod"
import { type PatchHunk, parsePatch } from "./patch-grammar.ts"
import { patchText } from "./patch-text.ts"
import { resolvePath } from "./paths.ts"
import { modeOf, readText, saveFile } from "./text-file.ts"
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
    "The first place that fits is changed: take enough lines, or put a whole line from above it behind @@.",
  input: z.object({ input: z.string() }),
  kind: "edit",
  title: ({ input }) => {
    const count = paths(input).length
    return `${count} ${count === 1 ? "file" : "files"}`
  },
  paths: ({ input }) => paths(input),
  writes: true,
  async run({ input }, { cwd }) {
    const hunks = parsePatch(input)
    const counts = writeAll(plan(hunks, cwd))
    const done = { add: "Added", delete: "Deleted", update: "Changed" }
    return changedFiles(hunks.map(({ kind, path }) => `${done[kind]} ${path}`).join("\n"), counts)
  },
})

/** Without a readable patch there are none; the call itself says what is wrong. */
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

type Content = { text: string | Buffer; mode?: number }

/** What each file will hold in the end; null stands for none. A moved file keeps its mode. */
type Files = Map<string, { text: string; mode?: number } | null>

function plan(hunks: PatchHunk[], cwd: string): Files {
  const files: Files = new Map()
  const textOf = (path: string) => {
    const planned = files.get(path)
    if (planned === null) throw new Error(`${path} was deleted by the same patch`)
    return planned ? planned.text : readText(path)
  }
  const expectFree = (path: string) => {
    if (files.has(path) ? files.get(path) : existsSync(path)) throw new Error(`${path} exists already`)
  }
  for (const hunk of hunks) {
    const path = resolvePath(hunk.path, cwd)
    if (hunk.kind === "add") {
      expectFree(path)
      files.set(path, { text: hunk.contents })
    } else if (hunk.kind === "delete") {
      if (!files.has(path) && modeOf(path) === undefined) throw new Error(`${path} does not exist`)
      files.set(path, null)
    } else {
      const text = patchText(textOf(path), hunk.chunks, hunk.path)
      const target = resolvePath(hunk.movePath ?? hunk.path, cwd)
      if (target === path) {
        files.set(path, { ...files.get(path), text })
      } else {
        expectFree(target)
        files.set(target, { text, mode: files.get(path)?.mode ?? modeOf(path) })
        files.set(path, null)
      }
    }
  }
  return files
}

/** Writes everything, or puts back what was there. */
function writeAll(files: Files): FileCounts {
  const counts = { added: 0, modified: 0, deleted: 0 }
  const before = new Map<string, Content | null>()
  try {
    for (const [path, content] of files) {
      const old = existsSync(path) ? { text: readFileSync(path), mode: modeOf(path) } : null
      before.set(path, old)
      put(path, content)
      counts[!content ? "deleted" : old ? "modified" : "added"]++
    }
    return counts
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
  if (content) saveFile(path, content.text, content.mode)
  else rmSync(path, { force: true })
}
