import { messageFields } from "../message-text/message-content.ts"
import { parseJson } from "../message-text/parse-json.ts"

/** Returns the arguments of a tool call. Some models write them as JSON. */
export function toolArguments(input: unknown): Record<string, unknown> {
  const value = typeof input === "string" ? parseJson(input) : input
  return Array.isArray(value) ? {} : messageFields(value)
}
