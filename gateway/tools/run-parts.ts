import { messageOf } from "../core/error-message.ts"

/**
 * Calls a function for each part of a tool call, and then throws all errors as one: after each error, a model writes the
 * whole call again.
 */
export function runParts<T>(parts: T[], run: (part: T, index: number) => void) {
  const errors: string[] = []
  for (const [index, part] of parts.entries()) {
    try {
      run(part, index)
    } catch (error) {
      errors.push(messageOf(error))
    }
  }
  // A part can need what an earlier one would have changed.
  if (errors.length > 1) errors.push("Later errors may only follow from the first.")
  if (errors.length) throw new Error(errors.join("\n\n"))
}
