import { isPlainObject, type JsonObject } from "../../common/plain-object.ts"

/** Parses JSON that can start with a byte order mark, which some editors write. */
export const parseJson = (text: string, reviver?: Parameters<typeof JSON.parse>[1]): unknown =>
  JSON.parse(text.replace(/^\uFEFF/, ""), reviver)

/** Returns undefined if a text isn't JSON, or contains anything but an object. */
export function parseJsonObject(text: string): JsonObject | undefined {
  try {
    const value = parseJson(text)
    return isPlainObject(value) ? value : undefined
  } catch {
    return undefined
  }
}
