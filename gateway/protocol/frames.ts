import { isObject } from "../config/parse-json.ts"
import { messageOf } from "../core/error-message.ts"

export type ResponseFrame =
  | { type: "res"; id: string; ok: true; payload: unknown }
  | { type: "res"; id: string; ok: false; error: { message: string; code?: string } }

/** Parses a message of a WebSocket. Returns undefined if the text is no JSON object. */
export function parseFrame(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isObject(value) ? value : undefined
  } catch {
    return undefined
  }
}

export function errorResponse(id: string, error: unknown): ResponseFrame {
  const { code } = Object(error) as { code?: unknown }
  return {
    type: "res",
    id,
    ok: false,
    error: { message: messageOf(error), ...(typeof code === "string" && { code }) },
  }
}
