import type { JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { MisplacedValueError } from "./object-path.ts"

/**
 * Applies all changes, except those that would have to replace a value of the wrong type: the gateway ignores such a
 * value, so the user's text stays, with a warning in the log.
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
