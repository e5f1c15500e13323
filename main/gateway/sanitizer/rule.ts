import type { JsonObject } from "../../../common/plain-object.ts"

export type Say = (line: string) => void

/** Repairs one aspect of the configuration in place, and reports what it changed. */
export type Rule = (config: JsonObject, say: Say) => unknown
