import { readFileSync, statSync } from "node:fs"
import { parseObject } from "../../config/parse-json.ts"
import { replacePrivateFile } from "./replace-file.ts"

type Content = Record<string, unknown>

/**
 * Returns the text of a file, or undefined if it is missing. Anything else in its place, such as a folder, counts as a
 * corrupt file, so "".
 */
export function readTextIfExists(path: string): string | undefined {
  try {
    // Reading a pipe, or a link to a device, might never end.
    return statSync(path).isFile() ? readFileSync(path, "utf8") : ""
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
}

/**
 * Replaces a JSON file with the result of `change`, unless that is undefined. The application edits the same files: if
 * it has written this one in the meantime, `change` runs again on the new content. Throws if the file can't be read.
 */
export function editJsonFile(
  path: string,
  change: (content: Content) => Content | undefined,
  parse: (text: string) => Content = parseObject,
) {
  for (;;) {
    const before = readTextIfExists(path)
    const changed = change(parse(before ?? "{}"))
    if (!changed) return
    const text = JSON.stringify(changed, null, 2)
    if (replacePrivateFile(path, text, () => readTextIfExists(path) === before)) return
  }
}
