import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

/** Returns the value at a path such as "agents.defaults.heartbeat". */
export function valueAt(object: JsonObject, path: string): unknown {
  let value: unknown = object
  for (const key of path.split(".")) value = isPlainObject(value) ? value[key] : undefined
  return value
}

/**
 * Sets the value at a path, and creates missing objects on the way. Throws if a list or another value of the user's
 * stands where an object belongs.
 */
export function setAt(object: JsonObject, path: string, value: unknown): void {
  const keys = path.split(".")
  const last = keys.pop()!
  let parent = object
  for (const [index, key] of keys.entries()) {
    // Otherwise a key like "__proto__" would lead to the prototype of all objects (prototype pollution).
    const child = (Object.hasOwn(parent, key) ? parent[key] : undefined) ?? {}
    if (!isPlainObject(child)) throw new MisplacedValueError(keys.slice(0, index + 1).join("."), "an object")
    parent[key] = child
    parent = child
  }
  parent[last] = value
}

/** Returns the list at a path, or [] if there is none. Throws if another value stands there. */
export function listAt(object: JsonObject, path: string): unknown[] {
  const value = valueAt(object, path) ?? []
  if (!Array.isArray(value)) throw new MisplacedValueError(path, "a list")
  return value
}

/** Sets a value only if there is none. Returns whether it did. */
export function fillAt(object: JsonObject, path: string, value: unknown): boolean {
  if (valueAt(object, path) !== undefined) return false
  setAt(object, path, value)
  return true
}

export class MisplacedValueError extends Error {
  override readonly name = "MisplacedValueError"

  constructor(path: string, expected: string) {
    super(`brantlix.json: "${path}" has to be ${expected}. It was left as it is: correct it, or take it out.`)
  }
}
