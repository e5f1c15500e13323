import { statSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { writeFileAtomic } from "./write-file-atomic.ts"

const maxTries = 5

let lastEdit: Promise<unknown> = Promise.resolve()

/**
 * Changes a file that the gateway writes as well: what it writes meanwhile is not lost, the edit begins anew.
 * `edit` gets the text and answers the new one, or undefined to leave the file alone. Answers whether it was changed.
 */
export function editLiveFile(path: string, edit: (text: string) => string | undefined): Promise<boolean> {
  // One after another: edits of our own would only send each other back to the start.
  const result = lastEdit.then(() => tryEdit(path, edit))
  lastEdit = result.catch(() => {})
  return result
}

async function tryEdit(path: string, edit: (text: string) => string | undefined): Promise<boolean> {
  for (let attempt = 1; attempt <= maxTries; attempt++) {
    const before = versionOf(path)
    const text = edit(await readFile(path, "utf8"))
    if (text === undefined) return false
    if (await writeFileAtomic(path, text, { isUnchanged: () => versionOf(path) === before })) return true
  }
  throw new Error(`The gateway keeps writing to ${path}. Try again in a moment.`)
}

/** Reading a long transcript once more would take longer than the gateway may wait. */
function versionOf(path: string): string {
  const { ino, size, mtimeNs } = statSync(path, { bigint: true })
  return [ino, size, mtimeNs].join()
}
