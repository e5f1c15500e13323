import { readFileSync } from "node:fs"
import { access, readFile } from "node:fs/promises"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { writeFileAtomic } from "../../core/files/write-file-atomic.ts"
import { parseJson } from "../../core/parse-json.ts"
import { getBrantlixConfigPath } from "./paths.ts"

/** The gateway may write several times in a row, and each try takes only a few milliseconds. */
const maxTries = 20

/** Returns the parsed file, or null if it is missing or unreadable. */
export async function readJsonFile(path: string): Promise<unknown> {
  try {
    return parseJson(await readFile(path, "utf8"))
  } catch {
    return null
  }
}

/**
 * Writes a file that only its owner can read, even if the user had created it with other permissions: the gateway's
 * files hold keys.
 */
export async function writeJsonFile(path: string, value: unknown): Promise<void> {
  await writeFileAtomic(path, JSON.stringify(value, null, 2), { isPrivate: true })
}

/**
 * Changes the object in a file that the gateway writes as well ({} if there is no file). If the gateway writes in
 * between, the change is repeated on the new content, so nothing is lost. `change` returns the new object, or undefined
 * to leave the file alone.
 */
export async function updateJsonFile(
  path: string,
  change: (object: JsonObject) => JsonObject | undefined | Promise<JsonObject | undefined>,
): Promise<void> {
  for (let attempt = 1; attempt <= maxTries; attempt++) {
    const text = readText(path)
    const changed = await change(objectIn(text, path))
    if (!changed) return
    const next = JSON.stringify(changed, null, 2)
    const isUnchanged = () => readText(path) === text
    if (next === text || (await writeFileAtomic(path, next, { isPrivate: true, isUnchanged }))) return
  }
  throw new Error(`The gateway keeps writing to ${path}. Try again in a moment.`)
}

/**
 * Returns the object in a file, or {} if there is no file. Throws if the file holds no object, with an error that
 * quotes nothing of it, since it may hold keys.
 */
export async function readJsonObject(path: string): Promise<JsonObject> {
  return objectIn(readText(path), path)
}

function objectIn(text: string | undefined, path: string): JsonObject {
  if (text === undefined) return {}
  try {
    const value = parseJson(text, /\d{16}/.test(text) ? keepLongNumbers : undefined)
    if (isPlainObject(value)) return value
  } catch {}
  throw new CorruptFileError(path)
}

/**
 * Turns long integers into strings: messengers have ids that a number can't hold. Users write them without quotes, and
 * they would be saved with other digits.
 */
const keepLongNumbers = (_key: string, value: unknown, { source = "" }: { source?: string }) =>
  Number.isInteger(value) && !Number.isSafeInteger(value) && /^-?\d+$/.test(source) ? source : value

function readText(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8")
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === "ENOENT") return undefined
    throw code === "EISDIR" ? new CorruptFileError(path) : error
  }
}

export class CorruptFileError extends Error {
  override readonly name = "CorruptFileError"

  constructor(path: string) {
    const wayOut =
      path === getBrantlixConfigPath()
        ? 'press "Run Doctor Fix" in Settings → Developer Mode to get the last good settings back.'
        : "move it away to begin with a new one."
    super(
      `${path} is damaged (it holds no valid JSON object) and was left as it is. Correct the file, or ${wayOut}`,
    )
  }
}

export function fileExists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}
