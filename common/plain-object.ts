export type JsonObject = Record<string, unknown>

export function isPlainObject(value: unknown): value is JsonObject {
  return typeof value === "object" && value !== null && !Array.isArray(value)
}

/** Returns an empty object for anything but an object. */
export const fieldsOf = (value: unknown): JsonObject => (isPlainObject(value) ? value : {})
