import { readFileSync } from "node:fs"
import { access, readFile } from "node:fs/promises"
import { parseJson, parseJsonObject } from "../../core/parse-json.ts"
import type { JsonObject } from "../../core/plain-object.ts"
import { writeFileAtomic } from "../../core/write-file-atomic.ts"

const maxTries = 5

/** The parsed file; null when it is missing or cannot be read. */
export async function readJsonFile(path: string): Promise<unknown> {
  try {
    return parseJson(await readFile(path, "utf8"))
  } catch {
    return null
  }
}

export async function writeJsonFile(path: string, value: unknown): Promise<void> {
  await writeFileAtomic(path, JSON.stringify(value, null, 2))
}

/**
 * Changes the object in a file that the gateway writes as well ({} when there is none): what it writes meanwhile is
 * not lost, the change begins anew. `change` answers the new object, or undefined to leave the file alone.
 */
export async function updateJsonFile(
  path: string,
  change: (object: JsonObject) => JsonObject | undefined | Promise<JsonObject | undefined>,
): Promise<void> {
  for (let attempt = 1; attempt <= maxTries; attempt++) {
    const text = readText(path)
    const changed = await change(objectIn(text, path))
    if (!changed) return
    if (await writeFileAtomic(path, JSON.stringify(changed, null, 2), () => readText(path) === text)) return
  }
  throw new Error(`The gateway keeps writing to ${path}. Try again in a moment.`)
}

/**
 * The object in a file; {} when there is no file. Fails when the file is there but holds no object, with an
 * error that quotes nothing of it, since it may hold keys.
 */
export async function readJsonObject(path: string): Promise<JsonObject> {
  return objectIn(readText(path), path)
}

function objectIn(text: string | undefined, path: string): JsonObject {
  if (text === undefined) return {}
  const value = parseJsonObject(text)
  if (!value) throw new DamagedFileError(path)
  return value
}

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8")
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined
    throw error
  }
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
