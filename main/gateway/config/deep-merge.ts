import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"

/** Returns a new object with the overlay's values over the base's. Objects are merged, lists are replaced. */
export function deepMerge(base: JsonObject, overlay: JsonObject): JsonObject {
  const merged = { ...base }
  for (const [key, value] of Object.entries(overlay)) {
    const below = merged[key]
    merged[key] = isPlainObject(below) && isPlainObject(value) ? deepMerge(below, value) : value
  }
  return merged
}
