import { createAttachmentPart } from "../timeline/attachments.ts"
import { changeTimeline } from "../timeline/draft.ts"
import { formatResourceLinkText } from "../timeline/prompt-text.ts"
import { findUserSegment, hasLaterQuestion } from "../timeline/segments.ts"
import type { AcpMessagePart, AcpTimeline } from "../timeline/types.ts"
import type { SentPrompt } from "./kept-prompts.ts"

/** Shows a prompt the moment it is given, as the agent's own copy of it will look. */
export function showPrompt(timeline: AcpTimeline, prompt: SentPrompt, { queued = false } = {}): AcpTimeline {
  const { messageId, media = [] } = prompt
  const text = prompt.message.trim()
  const files = media.filter(({ mimeType }) => !mimeType?.startsWith("image/"))
  return changeTimeline(timeline, draft => {
    const known = findUserSegment(draft, messageId)
    const id = known?.id ?? `${messageId}:0`
    // The reply to a repeated prompt must not look like the reply to a later question.
    if (known && hasLaterQuestion(draft, id)) draft.remove(id)
    draft.put({
      kind: "message-segment",
      id,
      role: "user",
      messageId,
      segmentIndex: 0,
      parts: promptParts(prompt, text),
      userPromptTextBlocks: [
        ...(text ? [text] : []),
        ...files.map(({ filePath }) => formatResourceLinkText(filePath)),
      ],
      userPromptTextBlocksOptimistic: true,
      blockCount: 0,
      optimistic: true,
      queued,
    })
    draft.setOpenSegment(messageId, id)
    draft.setSegmentCount(messageId, Math.max(1, draft.segmentCount(messageId)))
  })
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

/** Takes a refused prompt back, unless the agent has already repeated it. */
export function removePrompt(timeline: AcpTimeline, messageId: string): AcpTimeline {
  return changeTimeline(timeline, draft => {
    const item = draft.item(draft.openSegment(messageId))
    if (item?.kind !== "message-segment" || item.role !== "user" || !item.optimistic) return
    draft.remove(item.id)
    draft.setOpenSegment(messageId, undefined)
    draft.setSegmentCount(messageId, 0)
  })
}
