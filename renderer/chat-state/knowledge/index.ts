export { attachKnowledgeContext } from "./attach-context.ts"
export { saveToKnowledgeOnRequest } from "./save-on-request.ts"
