import { access, readFile } from "node:fs/promises"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { writeFileAtomic } from "./write-file-atomic.ts"

/** The parsed file; null when it is missing or cannot be read. */
export async function readJsonFile(path: string): Promise<unknown> {
  try {
    return parseJson(await readFile(path, "utf8"))
  } catch {
    return null
  }
}

export function writeJsonFile(path: string, value: unknown): Promise<void> {
  return writeFileAtomic(path, JSON.stringify(value, null, 2))
}

/**
 * The object in a file; {} when there is no file. Fails when the file is there but holds no object, with an
 * error that quotes nothing of it, since it may hold keys.
 */
export async function readJsonObject(path: string): Promise<JsonObject> {
  let text: string
  try {
    text = await readFile(path, "utf8")
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return {}
    throw error
  }
  const value = parseOrNothing(text)
  if (!isPlainObject(value)) throw new DamagedFileError(path)
  return value
}

export class DamagedFileError extends Error {
  override readonly name = "DamagedFileError"

  constructor(path: string) {
    super(
      `${path} is damaged (it holds no valid JSON object) and was left as it is. ` +
        "Correct the file, or move it away to begin with a new one.",
    )
  }
}

export function fileExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}

/** Some editors begin a file with a byte order mark. */
const parseJson = (text: string): unknown => JSON.parse(text.replace(/^\uFEFF/, ""))

function parseOrNothing(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}
