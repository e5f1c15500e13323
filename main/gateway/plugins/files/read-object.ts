import { readFileSync } from "node:fs"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { toLongPath } from "./long-path.ts"

/** Returns the object in a JSON file. Throws if there is none. */
export function readObject(path: string): JsonObject {
  const value = parseJson(readFileSync(toLongPath(path), "utf8"))
  if (!isPlainObject(value)) throw new Error(`${path} must contain an object`)
  return value
}

export function readObjectIfAny(path: string): JsonObject | undefined {
  try {
    return readObject(path)
  } catch {
    return undefined
  }
}
