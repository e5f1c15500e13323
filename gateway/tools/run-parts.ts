import { messageOf } from "../core/error-message.ts"

/**
 * Calls a function for each part of a tool call, and then throws all errors as one: after each error, a model writes
 * the whole call again. To be called before any of the parts is saved.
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
  if (!errors.length) return
  // A part can need what an earlier one would have changed.
  const hint = errors.length > 1 ? " Later errors may only follow from the first." : ""
  throw new Error(`${errors.join("\n")}\nNothing was changed.${hint}`)
}
