import { readFileSync } from "node:fs"
import { parseObject } from "../../config/parse.ts"
import { writeFileAtomic } from "./write-file-atomic.ts"

type Content = Record<string, unknown>

/** Nothing when there is no such file. A folder in its place is a damaged one. */
export function readText(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8")
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === "ENOENT") return undefined
    if (code === "EISDIR") return ""
    throw error
  }
}

/**
 * Puts what `change` makes of a JSON file in its place, and leaves the file alone when that is nothing. The
 * application edits the same files: what it has written in the meantime is read, and the change is made anew.
 * Throws for a file that cannot be read.
 */
export function editJsonFile(
  path: string,
  change: (content: Content) => Content | undefined,
  parse: (text: string) => Content = parseObject,
) {
  for (;;) {
    const before = readText(path)
    const changed = change(parse(before ?? "{}"))
    if (!changed) return
    const text = JSON.stringify(changed, null, 2)
    if (writeFileAtomic(path, text, () => readText(path) === before)) return
  }
}
