import { closeSync, constants, fstatSync, mkdirSync, openSync, readSync, writeSync } from "node:fs"
import { dirname } from "node:path"
import { notesTarget } from "../../tools/untrusted-text.ts"

const { O_APPEND, O_CREAT, O_NOFOLLOW, O_RDWR } = constants

/**
 * Appends texts to a Markdown file, each as a list item ("- "). The rest of the file isn't rewritten, so others can
 * write to it at the same time.
 */
export function appendListItems(path: string, texts: string[]) {
  const target = notesTarget(path)
  mkdirSync(dirname(path), { recursive: true })
  const file = openSync(target, O_RDWR | O_APPEND | O_CREAT | O_NOFOLLOW)
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    if (size) readSync(file, last, 0, 1, size - 1)
    const begin = size && last.toString() !== "\n" ? "\n" : ""
    writeSync(file, begin + texts.map(text => `- ${text}\n`).join(""))
  } finally {
    closeSync(file)
  }
}
