import { createAttachmentPart } from "../timeline/attachments.ts"
import { changeTimeline, type TimelineDraft } from "../timeline/draft.ts"
import { formatResourceLinkText } from "../timeline/prompt-text.ts"
import { hasLaterPrompt } from "../timeline/segments.ts"
import type { AcpMessagePart, AcpMessageSegment, AcpTimeline } from "../timeline/types.ts"
import type { SentPrompt } from "./types.ts"

/** Shows a prompt before the agent confirms it (an optimistic update), looking like the agent's own copy. */
export function showPrompt(timeline: AcpTimeline, prompt: SentPrompt, { queued = false } = {}): AcpTimeline {
  const { messageId } = prompt
  return changeTimeline(timeline, draft => {
    const existing = findLastCopy(draft, messageId)
    // A repeated prompt moves to the end, or its reply would seem to answer a later prompt.
    const isOutOfPlace = existing !== undefined && hasLaterPrompt(draft, existing.id)
    if (isOutOfPlace && existing.optimistic) draft.remove(existing.id)
    // The agent's own copy stays in its place, and the repeated prompt gets a new one.
    const isNew = !existing || (isOutOfPlace && !existing.optimistic)
    const segmentIndex = isNew ? draft.segmentCount(messageId) : existing.segmentIndex
    const id = isNew ? `${messageId}:${segmentIndex}` : existing.id
    draft.put({
      kind: "message-segment",
      id,
      role: "user",
      messageId,
      segmentIndex,
      // The transcript's copy can name files that the prompt itself no longer does.
      ...(existing && !prompt.media ? segmentContent(existing) : promptContent(prompt)),
      userPromptTextBlocksOptimistic: true,
      blockCount: 0,
      optimistic: true,
      queued,
    })
    draft.setOpenSegment(messageId, id)
    draft.setSegmentCount(messageId, Math.max(segmentIndex + 1, draft.segmentCount(messageId)))
  })
}

/** Returns the prompt's newest copy, the page's or the agent's, since a prompt can have been sent more than once. */
function findLastCopy(draft: TimelineDraft, messageId: string): AcpMessageSegment | undefined {
  for (let index = draft.segmentCount(messageId) - 1; index >= 0; index--) {
    const item = draft.item(`${messageId}:${index}`)
    if (item?.kind === "message-segment" && item.role === "user") return item
  }
}

const segmentContent = ({ parts, userPromptTextBlocks }: AcpMessageSegment) => ({
  parts,
  userPromptTextBlocks,
})

function promptContent(prompt: SentPrompt) {
  const text = prompt.message.trim()
  const files = (prompt.media ?? []).filter(({ mimeType }) => !mimeType?.startsWith("image/"))
  return {
    parts: promptParts(prompt, text),
    userPromptTextBlocks: [
      ...(text ? [text] : []),
      ...files.map(({ filePath }) => formatResourceLinkText(filePath)),
    ],
  }
}

function promptParts({ messageId, media = [] }: SentPrompt, text: string): AcpMessagePart[] {
  const files = media.map((item, index) =>
    createAttachmentPart({
      messageId,
      segmentIndex: 0,
      blockIndex: index + (text ? 1 : 0),
      uri: item.filePath,
      name: item.fileName || item.filePath,
      mimeType: item.mimeType,
      stagingId: item.stagingId,
    }),
  )
  return text || files.length === 0 ? [{ kind: "markdown", text }, ...files] : files
}

/** Removes the newest copy of a prompt that goes back to the composer. */
export function removePrompt(timeline: AcpTimeline, messageId: string): AcpTimeline {
  return changeTimeline(timeline, draft => {
    const copy = findLastCopy(draft, messageId)
    if (!copy) return
    draft.remove(copy.id)
    draft.setOpenSegment(messageId, undefined)
    draft.setSegmentCount(messageId, copy.segmentIndex)
  })
}

/** Whether at least the beginning of a reply follows the prompt. */
export function hasReply({ itemOrder, itemsById }: AcpTimeline, messageId: string): boolean {
  const isPrompt = (id: string) => {
    const item = itemsById.get(id)
    return item?.kind === "message-segment" && item.role === "user" && item.messageId === messageId
  }
  const next = itemsById.get(itemOrder[itemOrder.findLastIndex(isPrompt) + 1] ?? "")
  return next !== undefined && !(next.kind === "message-segment" && next.role === "user")
}
