import {
  acpContentBlocksToParts,
  acpContentBlockToPart,
  contentBlockParts,
  describedFiles,
} from "./content-parts.ts"
import { continueText } from "./continue-text.ts"
import type { TimelineDraft } from "./draft.ts"
import { promptTextBlocks } from "./prompt-text.ts"
import {
  defaultMessageId,
  ensureOpenSegment,
  findUserSegment,
  foldPart,
  hasLaterPrompt,
  mergeConfirmedParts,
} from "./segments.ts"
import { asList, asText } from "./typed-fields.ts"
import type { AcpMessageSegment } from "./types.ts"

type Role = AcpMessageSegment["role"]
type Update = Record<string, unknown>

export function addMessageChunk(draft: TimelineDraft, role: Role, update: Update): void {
  if (!update.content) return
  const messageId = asText(update.messageId) ?? defaultMessageId(draft, role)
  if (role === "user") openPromptSegment(draft, messageId)
  else if (update.goesOn) continueText(draft, messageId)
  const open = ensureOpenSegment(draft, role, messageId)
  const segment = role === "user" && hasSameText(open, update.content) ? asOptimistic(open) : open
  const { segmentIndex, blockCount: blockIndex, optimistic } = segment
  const parts = contentBlockParts(update.content, { role, messageId, segmentIndex, blockIndex })
  draft.put({
    ...segment,
    ...(role === "user" && textBlocksWith(segment, update.content)),
    blockCount: blockIndex + parts.length,
    optimistic: false,
    parts:
      role === "user" && optimistic
        ? mergeConfirmedParts(segment.parts, parts)
        : parts.reduce((known, part) => foldPart(role, known, part), segment.parts),
  })
}

/**
 * Whether the message already has this text. After a crash, a prompt is sent again, and the agent's copy of it can
 * arrive twice: in the transcript, and for the second attempt.
 */
function hasSameText({ parts }: AcpMessageSegment, block: unknown): boolean {
  const [text] = promptTextBlocks([block])
  return Boolean(text) && parts.some(part => part.kind === "markdown" && part.text === text)
}

const asOptimistic = (segment: AcpMessageSegment): AcpMessageSegment => ({
  ...segment,
  blockCount: 0,
  optimistic: true,
  ...(!segment.userPromptTextBlocksOptimistic && { userPromptTextBlocks: [] }),
})

type TextBlocks = Pick<AcpMessageSegment, "userPromptTextBlocks" | "userPromptTextBlocksOptimistic">

/**
 * Returns the prompt's text blocks as the transcript will have them. The optimistic copy has them from the start,
 * unless files were described for the model: then they come from the agent's copy.
 */
function textBlocksWith(segment: AcpMessageSegment, block: unknown): TextBlocks {
  const { parts, userPromptTextBlocks = [], userPromptTextBlocksOptimistic: areOptimistic } = segment
  const isDescription = describedFiles(block).length > 0
  if (areOptimistic && !isDescription) return {}
  const typed = parts.flatMap(part => (part.kind === "markdown" ? part.text : []))
  return {
    userPromptTextBlocks: [...(areOptimistic ? typed : userPromptTextBlocks), ...promptTextBlocks([block])],
    ...(areOptimistic && { userPromptTextBlocksOptimistic: false }),
  }
}

/**
 * Makes the agent's copy of a prompt replace the optimistic one, even if it arrives late. A prompt that is repeated
 * after a later one becomes a new message.
 */
function openPromptSegment(draft: TimelineDraft, messageId: string): void {
  const prompt = findUserSegment(draft, messageId)
  const open = draft.openSegment(messageId)
  if (prompt?.optimistic) draft.setOpenSegment(messageId, prompt.id)
  else if (open && hasLaterPrompt(draft, open)) draft.setOpenSegment(messageId, undefined)
}

export function setWholeMessage(draft: TimelineDraft, role: Role, update: Update): void {
  const messageId = asText(update.messageId)
  if (!messageId) return
  const known = role === "user" ? findUserSegment(draft, messageId) : undefined
  const segment = known ?? ensureOpenSegment(draft, role, messageId)
  const blocks = asList(update.content)
  const parts = acpContentBlocksToParts(blocks, { role, messageId, segmentIndex: segment.segmentIndex })
  const { userPromptTextBlocksOptimistic, ...kept } = segment
  const keepsTextBlocks =
    userPromptTextBlocksOptimistic && !blocks.some(block => describedFiles(block).length > 0)
  draft.put({
    ...kept,
    parts: known?.optimistic ? mergeConfirmedParts(known.parts, parts) : parts,
    blockCount: blocks.length,
    optimistic: false,
    ...(role === "user" && !keepsTextBlocks && { userPromptTextBlocks: promptTextBlocks(blocks) }),
  })
}

export function addThought(draft: TimelineDraft, update: Update): void {
  if (!update.content) return
  // Must precede `closeSegments`: a thought without an id belongs to the message that it interrupts.
  const messageId = asText(update.messageId) ?? defaultMessageId(draft, "assistant")
  draft.closeSegments()
  const id = `thought:${messageId}`
  const known = draft.item(id)
  const parts = known?.kind === "thought" ? known.parts : []
  const context = { role: "assistant", messageId: id, segmentIndex: 0, blockIndex: parts.length } as const
  const part = acpContentBlockToPart(update.content, context)
  draft.put({ kind: "thought", id, messageId, parts: [...parts, part] })
}
