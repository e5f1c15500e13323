import type { UtilityProcessClass } from "../types.ts"
import { ForkedProcess } from "./forked-process.ts"

/** Starts scripts in processes of their own, which end when the application does. */
export const utilityProcess: UtilityProcessClass = {
  fork: (entry, args = [], options = {}) => new ForkedProcess(entry, args, options),
}
