import { existsSync } from "node:fs"
import { readFile, rm, stat } from "node:fs/promises"
import { z } from "zod"
import { type PatchHunk, parsePatch } from "./patch-grammar.ts"
import { patchText } from "./patch-text.ts"
import { resolvePath } from "./paths.ts"
import { readText, replaceFile } from "./text-file.ts"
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
    `"*** Move to: <path>" below an update's header renames the file. No empty lines between the files.`,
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
    const counts = await writeAll(await plan(hunks, cwd))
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

/** What each file will hold in the end; null stands for none. A moved file keeps its mode. */
type Files = Map<string, { text: string; mode?: number } | null>

async function plan(hunks: PatchHunk[], cwd: string): Promise<Files> {
  const files: Files = new Map()
  const textOf = async (path: string) => {
    const planned = files.get(path)
    if (planned === null) throw new Error(`${path} was deleted by the same patch`)
    return planned ? planned.text : await readText(path)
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
      if (!files.has(path) && (await stat(path)).isDirectory()) throw new Error(`${path} is a folder`)
      files.set(path, null)
    } else {
      const text = patchText(await textOf(path), hunk.chunks, hunk.path)
      const target = resolvePath(hunk.movePath ?? hunk.path, cwd)
      if (target === path) {
        files.set(path, { ...files.get(path), text })
      } else {
        expectFree(target)
        const mode = existsSync(path) ? (await stat(path)).mode & 0o7777 : undefined
        files.set(target, { text, mode })
        files.set(path, null)
      }
    }
  }
  return files
}

/** Writes everything, or puts back what was there. */
async function writeAll(files: Files): Promise<FileCounts> {
  const counts = { added: 0, modified: 0, deleted: 0 }
  const before = new Map<string, Buffer | null>()
  try {
    for (const [path, content] of files) {
      before.set(path, existsSync(path) ? await readFile(path) : null)
      await (content ? replaceFile(path, content.text, content.mode) : rm(path, { force: true }))
      counts[!content ? "deleted" : before.get(path) ? "modified" : "added"]++
    }
    return counts
  } catch (error) {
    for (const [path, content] of before) {
      await (content ? replaceFile(path, content) : rm(path, { force: true })).catch(() => {})
    }
    throw error
  }
}
