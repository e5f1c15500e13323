import { messageFields } from "../message-text/content.ts"

/** What a tool was called with. Some models write it as JSON. */
export function toolArguments(input: unknown): Record<string, unknown> {
  const value = typeof input === "string" ? parsed(input) : input
  return Array.isArray(value) ? {} : messageFields(value)
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}
