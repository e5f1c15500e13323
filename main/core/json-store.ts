import { existsSync, readFileSync, renameSync } from "node:fs"
import { basename } from "node:path"
import { logger } from "./logger.ts"
import { parseJson, parseJsonObject } from "./parse-json.ts"
import { writeFileAtomicSync } from "./write-file-atomic.ts"

/** One object in one file. Nobody else writes that file while the application runs. */
export interface JsonStore<T extends object> {
  /** A fresh copy. Fails when the file is there but can't be read. */
  read(): Partial<T>
  /** On the disk when it returns. Fails, and leaves the file alone, when that file couldn't be read before. */
  write(values: Partial<T>): void
}

export function openJsonStore<T extends object>(path: string): JsonStore<T> {
  let text: string | undefined

  function read(): Partial<T> {
    text ??= load(path)
    return parseJson(text) as Partial<T>
  }

  return {
    read,
    write(values) {
      read()
      const newText = JSON.stringify(values, null, 2)
      writeFileAtomicSync(path, `${newText}\n`)
      text = newText
    },
  }
}

function load(path: string): string {
  if (!existsSync(path)) return "{}"
  const text = readFileSync(path, "utf8")
  if (parseJsonObject(text)) return text
  const keptAs = freeName(`${path}.tessro-corrupt`)
  renameSync(path, keptAs)
  logger.warn(`${basename(path)} was damaged and starts anew; what it held is kept as ${keptAs}`)
  return "{}"
}

function freeName(path: string): string {
  let name = path
  for (let number = 2; existsSync(name); number++) name = `${path}.${number}`
  return name
}
