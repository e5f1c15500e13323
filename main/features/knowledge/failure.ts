import type { KnowledgeError } from "../../../common/host/knowledge.ts"

/** Creates an error whose message is a code. The page has a text for each code. */
export const failure = (code: KnowledgeError) => new Error(code)
