import { acpContentBlocksToParts, acpContentBlockToPart } from "./content-parts.ts"
import type { TimelineDraft } from "./draft.ts"
import { promptTextBlocks } from "./prompt-text.ts"
import {
  defaultMessageId,
  ensureOpenSegment,
  findUserSegment,
  foldPart,
  hasLaterQuestion,
  mergeConfirmedParts,
} from "./segments.ts"
import type { AcpMessageSegment } from "./types.ts"
import { asList, asText } from "./values.ts"

type Role = AcpMessageSegment["role"]
type Update = Record<string, unknown>

export function addMessageChunk(draft: TimelineDraft, role: Role, update: Update): void {
  if (!update.content) return
  const messageId = asText(update.messageId) ?? defaultMessageId(draft, role)
  if (role === "user") openQuestion(draft, messageId)
  const segment = ensureOpenSegment(draft, role, messageId)
  const { segmentIndex, blockCount: blockIndex, optimistic, userPromptTextBlocks = [] } = segment
  const part = acpContentBlockToPart(update.content, { role, messageId, segmentIndex, blockIndex })
  const isEcho = role === "user" && optimistic
  draft.put({
    ...segment,
    blockCount: blockIndex + 1,
    optimistic: false,
    parts: isEcho ? mergeConfirmedParts(segment.parts, [part]) : foldPart(role, segment.parts, part),
    ...(role === "user" &&
      !segment.userPromptTextBlocksOptimistic && {
        userPromptTextBlocks: [...userPromptTextBlocks, ...promptTextBlocks([update.content])],
      }),
  })
}

/**
 * The agent's copy of a prompt belongs where the prompt is shown, also when it comes late. Whatever was sent again after
 * a later question is a question of its own.
 */
function openQuestion(draft: TimelineDraft, messageId: string): void {
  const echo = findUserSegment(draft, messageId)
  const open = draft.openSegment(messageId)
  if (echo?.optimistic) draft.setOpenSegment(messageId, echo.id)
  else if (open && hasLaterQuestion(draft, open)) draft.setOpenSegment(messageId, undefined)
}

export function setWholeMessage(draft: TimelineDraft, role: Role, update: Update): void {
  const messageId = asText(update.messageId)
  if (!messageId) return
  const known = role === "user" ? findUserSegment(draft, messageId) : undefined
  const segment = known ?? ensureOpenSegment(draft, role, messageId)
  const blocks = asList(update.content)
  const parts = acpContentBlocksToParts(blocks, { role, messageId, segmentIndex: segment.segmentIndex })
  const { userPromptTextBlocksOptimistic: hasEchoText, ...kept } = segment
  draft.put({
    ...kept,
    parts: known?.optimistic ? mergeConfirmedParts(known.parts, parts) : parts,
    blockCount: blocks.length,
    optimistic: false,
    ...(role === "user" && !hasEchoText && { userPromptTextBlocks: promptTextBlocks(blocks) }),
  })
}

export function addThought(draft: TimelineDraft, update: Update): void {
  if (!update.content) return
  // Before the segments are closed: it belongs to the message that it interrupts.
  const messageId = asText(update.messageId) ?? defaultMessageId(draft, "assistant")
  draft.closeSegments()
  const id = `thought:${messageId}`
  const known = draft.item(id)
  const parts = known?.kind === "thought" ? known.parts : []
  const context = { role: "assistant", messageId: id, segmentIndex: 0, blockIndex: parts.length } as const
  const part = acpContentBlockToPart(update.content, context)
  draft.put({ kind: "thought", id, messageId, parts: [...parts, part] })
}
