import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"

/** The value at a path such as "agents.defaults.heartbeat". */
export function valueAt(object: JsonObject, path: string): unknown {
  let value: unknown = object
  for (const key of path.split(".")) value = isPlainObject(value) ? value[key] : undefined
  return value
}

/** What stands in the way and is no object gives way. */
export function setAt(object: JsonObject, path: string, value: unknown): void {
  const keys = path.split(".")
  const last = keys.pop()!
  let parent = object
  for (const key of keys) {
    const child = parent[key]
    const next: JsonObject = isPlainObject(child) ? child : {}
    parent[key] = next
    parent = next
  }
  parent[last] = value
}

/** Sets a value only where there is none; true when it did. */
export function fillAt(object: JsonObject, path: string, value: unknown): boolean {
  if (valueAt(object, path) !== undefined) return false
  setAt(object, path, value)
  return true
}
