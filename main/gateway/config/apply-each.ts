import { logger } from "../../core/logger.ts"
import type { JsonObject } from "../../core/plain-object.ts"
import { MisplacedValueError } from "./object-path.ts"

/**
 * Makes all changes that can be made. The gateway ignores a value of the wrong kind, and so does this: the user's text
 * stays, and only the change that needs another value in its place is left out.
 */
export async function applyEach(
  config: JsonObject,
  changes: readonly ((config: JsonObject) => unknown)[],
): Promise<void> {
  const faults = new Set<string>()
  for (const change of changes) {
    try {
      await change(config)
    } catch (error) {
      if (!(error instanceof MisplacedValueError)) throw error
      faults.add(error.message)
    }
  }
  for (const fault of faults) logger.warn(fault)
}
