const internalBlocks = [
  "TESSRO_INTERNAL_SKILL_ROUTING",
  "TESSRO_INTERNAL_KNOWLEDGE_CONTEXT",
  "TESSRO_INTERNAL_KNOWLEDGE_SAVE_RESULT",
].map(name => new RegExp(`(?:(?<!\\n)\\n+)?\\[${name}\\][\\s\\S]*?\\[/${name}\\]\\s*`, "g"))

/**
 * Removes what the page has added to a prompt, for the Legacy chat page. The ACP page and the titles use `typedPrompt`,
 * which also handles truncated prompts.
 *
 * "Tessro local knowledge base" is the name in texts for the model. The page shows the one by which users ask for their
 * notes, also where they have typed the other.
 */
export function stripInternalBlocks(text: string): string {
  return internalBlocks
    .reduce((rest, block) => rest.replace(block, ""), text)
    .replace(/^User request:\s*/i, "")
    .replace(/\bTessro local knowledge base\b/gi, "obsidian知识库")
    .replace(/^\/skill\s+\S+\s+/i, "")
    .trim()
}
