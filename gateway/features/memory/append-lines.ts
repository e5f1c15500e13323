import { closeSync, fstatSync, mkdirSync, openSync, readSync, writeSync } from "node:fs"
import { dirname } from "node:path"

/** Adds points to a list at the end of a file. Nothing else in it is touched, whoever writes there too. */
export function appendLines(path: string, lines: string[]) {
  mkdirSync(dirname(path), { recursive: true })
  const file = openSync(path, "a+")
  try {
    const { size } = fstatSync(file)
    const last = Buffer.alloc(1)
    if (size) readSync(file, last, 0, 1, size - 1)
    const begin = size && last.toString() !== "\n" ? "\n" : ""
    writeSync(file, begin + lines.map(line => `- ${line}\n`).join(""))
  } finally {
    closeSync(file)
  }
}
