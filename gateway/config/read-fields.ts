import { isObject } from "./parse-json.ts"

/**
 * Returns a trimmed text, or undefined if it is blank or missing. Accepts numbers, since people write ids without
 * quotes.
 */
export function trimmedText(value: unknown): string | undefined {
  const isText = typeof value === "string" || typeof value === "number"
  return (isText && String(value).trim()) || undefined
}

export const objectOrEmpty = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {})
