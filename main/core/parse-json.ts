import { isPlainObject, type JsonObject } from "./plain-object.ts"

/** Some editors begin a file with a byte order mark. */
export const parseJson = (text: string, reviver?: Parameters<typeof JSON.parse>[1]): unknown =>
  JSON.parse(text.replace(/^\uFEFF/, ""), reviver)

/** Undefined for a text that is no JSON or holds anything but an object. */
export function parseJsonObject(text: string): JsonObject | undefined {
  try {
    const value = parseJson(text)
    return isPlainObject(value) ? value : undefined
  } catch {
    return undefined
  }
}
