import type { KnowledgeEntry } from "../../../../common/host/knowledge.ts"
import { categoryOfText, knowledgeCategoryPath } from "../../../chat-state/knowledge/category.ts"
import { hostApi } from "../../../core/host/host-api.ts"
import type { ShownNames } from "../shown-names.ts"
import type { Capture } from "./capture-store.ts"
import { fileToSection } from "./file-to-section.ts"

/** Saves the form as a note, and returns the note's path. */
export async function saveCapture(
  { title, category, text, files }: Capture,
  names: ShownNames,
  entries?: KnowledgeEntry[],
): Promise<string> {
  const sections = await Promise.all(files.map(fileToSection))
  const content = [text.trim(), ...sections].filter(Boolean).join("\n\n")
  const folder = category.trim()
    ? knowledgeCategoryPath(names.storedFolder(category, entries))
    : categoryOfText([title, content, ...files.map(({ name }) => name)].join("\n"))
  return (await hostApi.knowledge.ingest({ title, category: folder, content })).relPath
}
