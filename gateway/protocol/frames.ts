import { isObject } from "../config/parse.ts"

export type AnswerFrame =
  | { type: "res"; id: string; ok: true; payload: unknown }
  | { type: "res"; id: string; ok: false; error: { message: string; code?: string } }

/** Any JSON object; nothing when the text is none. */
export function parseFrame(text: string): Record<string, unknown> | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isObject(value) ? value : undefined
  } catch {
    return undefined
  }
}

export function failure(id: string, error: unknown): AnswerFrame {
  const { message, code } =
    error instanceof Error ? (error as Error & { code?: unknown }) : { message: String(error) }
  return {
    type: "res",
    id,
    ok: false,
    error: { message: message || "Unknown error", ...(typeof code === "string" && { code }) },
  }
}
