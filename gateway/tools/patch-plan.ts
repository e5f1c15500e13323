import { existsSync } from "node:fs"
import type { PatchHunk } from "./patch-grammar.ts"
import { patchText } from "./patch-text.ts"
import { resolvePath } from "./paths.ts"
import { replacedText, withFormatOf } from "./replaced-text.ts"
import { runParts } from "./run-parts.ts"
import { modeOf, readEditableText, versionOf } from "./text-file.ts"
import type { ToolContext } from "./tool.ts"

/**
 * `mode` is set for a moved file, which keeps it. If only a part was changed, `restOf` is the old version, and `before`
 * its text.
 */
type NewContent = { text: string; mode?: number; restOf?: string; before?: string }

/** The new content of each file, or null if it is deleted. */
export type Files = Map<string, NewContent | null>

type Plan = {
  files: Files
  /** The old texts of files that are deleted and added again, by the path in the patch. */
  replaced: Map<string, string | undefined>
}

/** Returns what a patch would do to the files, without writing. Throws if a part of it doesn't fit. */
export function planPatch(hunks: PatchHunk[], context: ToolContext): Plan {
  const files: Files = new Map()
  const replaced: Plan["replaced"] = new Map()
  const deleted = new Set<string>()
  const textOf = (path: string) => {
    const planned = files.get(path)
    if (planned === null) throw new Error(`${path} was deleted by the same patch`)
    return planned ? planned.text : readEditableText(path)
  }
  const expectFree = (path: string, advice = "") => {
    if (files.has(path) ? files.get(path) : existsSync(path))
      throw new Error(`${path} exists already${advice}`)
  }
  const plan = (hunk: PatchHunk) => {
    const path = resolvePath(hunk.path, context.cwd)
    if (hunk.kind === "add") {
      expectFree(path, ": change a part of it with *** Update File, or all of it with write")
      // Adding a deleted file is `write` by another name, so the same checks apply.
      const before = deleted.has(path) ? replacedText(path, context) : ""
      if (deleted.has(path)) replaced.set(hunk.path, before)
      files.set(path, { text: withFormatOf(before, hunk.contents) })
    } else if (hunk.kind === "delete") {
      if (!files.has(path) && modeOf(path) === undefined) throw new Error(`${path} does not exist`)
      if (existsSync(path)) deleted.add(path)
      files.set(path, null)
    } else {
      const old = textOf(path)
      const text = patchText(old, hunk.chunks, hunk.path)
      const target = resolvePath(hunk.movePath ?? hunk.path, context.cwd)
      const { mode, restOf, before } = files.get(path) ?? {
        mode: undefined,
        restOf: versionOf(path),
        before: old,
      }
      if (target === path) {
        files.set(path, { text, mode, restOf, before })
      } else {
        expectFree(target)
        files.set(target, { text, mode: mode ?? modeOf(path), restOf })
        files.set(path, null)
      }
    }
  }
  runParts(hunks, plan)
  return { files, replaced }
}
