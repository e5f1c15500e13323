import { messageFields } from "../message-text/content.ts"
import { parseJson } from "../message-text/parse-json.ts"

/** What a tool was called with. Some models write it as JSON. */
export function toolArguments(input: unknown): Record<string, unknown> {
  const value = typeof input === "string" ? parseJson(input) : input
  return Array.isArray(value) ? {} : messageFields(value)
}
