import { hostApi } from "../../core/host/host-api.ts"
import { splitFrontMatter } from "../../files/preview/kinds/markdown/front-matter.ts"
import type { ChatMessage } from "../types.ts"
import { escapeMarkers } from "./escape-markers.ts"
import { findNotes } from "./find-notes.ts"
import { recentUserTexts } from "./recent-user-texts.ts"
import { dedupeKnowledgeTerms, extractKnowledgeTerms, isWeakKnowledgeTerm } from "./search-terms.ts"

/** Finds `知识库里` ("in the knowledge base") and `笔记中` ("in the notes"), but not `知识库` alone. */
const mentionsNotes =
  /obsidian\s*(?:知识库|知識庫|里面|里|中)|(?:本地)?(?:知识库|知識庫|笔记|筆記)\s*(?:里面|里|中)/i

const maxCharacters = 8000

const instruction =
  'The user invoked "obsidian knowledge base". In Tessro this means the local knowledge base under ~/.brantlix/knowledge. The relevant local knowledge content is already provided below. Answer from it first. Do not call memory_search. Do not use Obsidian CLI. Do not search for OBSIDIAN_VAULT. Do not scan D:\\W\\Work or other filesystem locations for an Obsidian vault.'

/**
 * Adds the notes that match a prompt about the knowledge base in front of it. Returns any other prompt unchanged. Only
 * the Legacy chat does this, and only for prompts that mention the notes in Chinese.
 */
export async function attachKnowledgeContext(
  prompt: string,
  history: readonly ChatMessage[] = [],
): Promise<string> {
  if (!mentionsNotes.test(prompt)) return prompt
  const terms = termsFor(prompt, history)
  if (terms.length === 0) return prompt
  try {
    const notes = await findNotes(terms)
    if (notes.length === 0) return prompt
    const blocks = await Promise.all(notes.map(readBlock))
    return [
      "[TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]",
      instruction,
      blocks.join("\n\n"),
      "[/TESSRO_INTERNAL_KNOWLEDGE_CONTEXT]",
      "",
      "User request:",
      prompt,
    ].join("\n")
  } catch (error) {
    console.error("[knowledge routing] failed to attach knowledge context:", error)
    return prompt
  }
}

/**
 * Returns the search terms of a prompt. If they say too little, as in `知识库里有吗` ("Is it in the knowledge base?"), the
 * prompts before it provide them.
 */
function termsFor(prompt: string, history: readonly ChatMessage[]): string[] {
  const terms = extractKnowledgeTerms(prompt)
  if (!terms.every(isWeakKnowledgeTerm)) return terms
  const before = recentUserTexts(history).flatMap(extractKnowledgeTerms)
  return dedupeKnowledgeTerms(before).filter(term => !isWeakKnowledgeTerm(term))
}

async function readBlock(path: string): Promise<string> {
  const { relPath, content } = await hostApi.knowledge.read(path)
  const text = splitFrontMatter(content).body.trimStart()
  const excerpt = escapeMarkers(text.slice(0, maxCharacters).toWellFormed())
  const fence = fenceFor(excerpt)
  const end = text.length > maxCharacters ? "\n[truncated]" : ""
  return [`File: ${escapeMarkers(relPath)}`, `${fence}markdown`, excerpt, end, fence].join("\n")
}

/** Returns a Markdown fence that is longer than any in the text. */
function fenceFor(text: string): string {
  const longest = Math.max(2, ...Array.from(text.matchAll(/`{3,}/g), ([fence]) => fence.length))
  return "`".repeat(longest + 1)
}
