import type { JsonObject } from "../../core/plain-object.ts"

export type Say = (line: string) => void

/** Puts one thing in order: it changes the configuration in place and says what it did. */
export type Rule = (config: JsonObject, say: Say) => unknown
