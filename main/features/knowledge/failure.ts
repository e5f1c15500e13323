import type { KnowledgeError } from "../../../common/host/knowledge.ts"

/** The page knows a sentence for each code. */
export const failure = (code: KnowledgeError) => new Error(code)
