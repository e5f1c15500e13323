import { textOf } from "../../../core/text-of.ts"

export interface ErrorDetails {
  code?: string
  name?: string
  message: string
}

/** Returns what is logged of the error of a failed attempt. */
export function describeError(error: unknown): ErrorDetails {
  if (typeof error !== "object" || error === null) return { message: textOf(error) }
  const { code, name, message } = error as Partial<ErrorDetails>
  return {
    ...(typeof code === "string" && { code }),
    name,
    message: message ? textOf(message) : textOf(error),
  }
}
