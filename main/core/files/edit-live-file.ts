import { statSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { writeFileAtomic } from "./write-file-atomic.ts"

const maxTries = 5

let lastEdit: Promise<unknown> = Promise.resolve()

/**
 * Edits a file that the gateway writes, too: if the file changes during the edit, the edit is retried, so nothing is
 * lost (optimistic locking). `edit` gets the text and returns the new one, or undefined to leave the file alone.
 * Resolves with whether the file was changed.
 */
export function editLiveFile(path: string, edit: (text: string) => string | undefined): Promise<boolean> {
  // One edit at a time (a queue): our own edits would only make each other retry.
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

/**
 * Identifies a file's content by its metadata. Reading a long transcript again would take longer than the gateway may
 * wait for the write lock.
 */
function versionOf(path: string): string {
  const { ino, size, mtimeNs } = statSync(path, { bigint: true })
  return [ino, size, mtimeNs].join()
}
