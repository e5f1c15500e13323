import { randomUUID } from "node:crypto"
import { renameSync, statSync } from "node:fs"
import { readFile, rm, stat, writeFile } from "node:fs/promises"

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
    const before = await stat(path, { bigint: true })
    const text = edit(await readFile(path, "utf8"))
    if (text === undefined) return false

    const temporary = `${path}.${randomUUID()}.tmp`
    try {
      await writeFile(temporary, text, { flag: "wx", mode: Number(before.mode & 0o777n), flush: true })
      // Nothing may come between the look and the replacement.
      const now = statSync(path, { bigint: true })
      if (now.ino === before.ino && now.size === before.size && now.mtimeNs === before.mtimeNs) {
        renameSync(temporary, path)
        return true
      }
    } finally {
      await rm(temporary, { force: true }).catch(() => {})
    }
  }
  throw new Error(`The gateway keeps writing to ${path}. Try again in a moment.`)
}
