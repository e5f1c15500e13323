/*
 * Turns a chat prompt that asks for it into a note: the text before the request and a section for
 * each attached file become the content, which the host then stores. A prompt without a request,
 * or with nothing to save, comes back unchanged. Otherwise the agent gets the prompt with a block
 * that tells whether saving worked, so a failed save doesn't stop the message.
 */
import type { StagedAttachment } from "../../../common/file-refs.ts"
import { withHeading } from "../../../common/knowledge-notes.ts"
import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { attachmentNoteSection } from "./attachment-section.ts"
import { guessKnowledgeCategory, knowledgeCategoryPath } from "./category.ts"
import { escapeMarkers } from "./escape-markers.ts"

const saveRequest = String.raw`(?:添加到我的知识库|添加到知识库|存入\s*(?:知识库|知識庫)|入库)`
const knowledgeSave = new RegExp(saveRequest, "i")
// Finds the folder in `添加到知识库到：客户/云海`, but no folder without a slash.
const namedFolder = new RegExp(
  String.raw`${saveRequest}\s*[到至进入]?\s*[:：/\\]?\s*([\p{L}\p{N}_-]+(?:[/\\]+[\p{L}\p{N}_-]+)+)`,
  "iu",
)

type SaveOutcome =
  { saved: true; message: string; relPath: string; absPath: string } | { saved: false; message: string }

/**
 * Saves a message and its files as a note if the message asks for that, in Chinese. The returned `message` is the
 * prompt with the result, for the agent. Only the Legacy chat does this.
 */
export async function saveToKnowledgeOnRequest(
  prompt: string,
  attachments: readonly StagedAttachment[] = [],
): Promise<SaveOutcome> {
  const request = knowledgeSave.exec(prompt)
  if (!request) return { saved: false, message: prompt }
  // Only the text before the first request is saved: `周会 入库` gives 周会. What follows can still name
  // the folder.
  const text = prompt.slice(0, request.index).trim()
  const sections = await Promise.all(attachments.map(attachmentNoteSection))
  const parts = [...(text ? [withHeading(knowledgeNoteTitle(text).trim(), text)] : []), ...sections]
  if (parts.length === 0) return { saved: false, message: prompt }

  // Without text, `parts` can only hold sections of files, so the first attachment exists here.
  const title = knowledgeNoteTitle(text || attachments[0]!.fileName.replace(/\.[^.]*$/, ""))
  const content = parts.join("\n\n")
  // A folder named in the prompt wins over the guess from title and content.
  const category = explicitKnowledgeCategory(prompt) ?? guessKnowledgeCategory(title, content)
  try {
    const { relPath, absPath } = await hostApi.knowledge.ingest({ title, category, content })
    const message = withResult(
      prompt,
      `The user requested saving content to the Tessro local knowledge base. The content has already been saved under ~/.brantlix/knowledge. Do not write MEMORY.md and do not save this into workspace memory.\nFile: ${relPath}`,
    )
    return { saved: true, message, relPath, absPath }
  } catch (error) {
    const failure = `Saving to the Tessro local knowledge base failed: ${errorMessage(error)}`
    return { saved: false, message: withResult(prompt, failure) }
  }
}

/**
 * The result can contain a path or an error text from the host, so markers in it are broken before
 * it goes into the block.
 */
const withResult = (prompt: string, result: string) =>
  [
    prompt,
    "",
    "[TESSRO_INTERNAL_KNOWLEDGE_SAVE_RESULT]",
    escapeMarkers(result),
    "[/TESSRO_INTERNAL_KNOWLEDGE_SAVE_RESULT]",
  ].join("\n")

/**
 * Uses the first line that isn't blank, up to 48 characters. A line of `#` signs alone leaves
 * nothing and gives the fallback.
 */
function knowledgeNoteTitle(text: string): string {
  const [first = ""] = text
    .split("\n")
    .map(line => line.trim())
    .filter(Boolean)
  return first.replace(/^#+\s*/, "").slice(0, 48) || "knowledge-note"
}

function explicitKnowledgeCategory(prompt: string): string | null {
  const folder = namedFolder.exec(prompt)?.[1]
  return folder ? knowledgeCategoryPath(folder) : null
}
