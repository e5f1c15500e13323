/*
 * Replays a transcript to pair each image task with the results that came later. A tool result
 * starts a task, a notice with the user's role says whose result comes next, and the assistant's
 * replies or results of the `message` tool become completions. The open tasks, the current notice
 * and the last start carry over from one message to the next, so the messages must be in
 * chronological order.
 */
import { readTaskNotice, startedTaskId, type TaskNotice } from "../../../chat-state/image-task-ids.ts"
import { asRecord } from "../../timeline/typed-fields.ts"
import { collectImageCandidates, type ImageCandidate } from "./candidates.ts"
import { deliveryCaption, isChatDelivery } from "./delivery-status.ts"
import {
  captionFields,
  type ImageGenerationEvidence,
  type ImageGenerationStart,
  joinedKeys,
  startOf,
} from "./evidence.ts"
import { isToolResult, roleOf, textOfBlocks, trimmedText } from "./gateway-fields.ts"
import { referencedImages, replyCaption } from "./replies.ts"

type Message = Record<string, unknown>

/** Finds the tasks of a chat and what they delivered in the gateway's transcript. */
export function imageGenerationFromTranscript(
  messages: readonly unknown[],
  sessionKey: string,
): { starts: ImageGenerationStart[]; completions: ImageGenerationEvidence[] } {
  const starts = new Map<string, ImageGenerationStart>()
  const completions = new Map<string, ImageGenerationEvidence>()
  /** The ids of tasks whose images can come next. */
  const open = new Set<string>()
  // The task that is credited if a tool delivers images without a notice before it.
  let last: ImageGenerationStart | undefined
  let notice: TaskNotice | undefined

  for (const message of messages.map(asRecord)) {
    if (!message) continue
    if (roleOf(message) === "user") {
      notice = readTaskNotice(message)
      // An image can arrive long after the user has sent further messages.
      if (notice && starts.has(notice.taskId)) open.add(notice.taskId)
      else {
        // An ordinary prompt, or a notice of an unknown task, ends the wait for images. `starts`
        // is kept, so that a later notice can open its task again.
        open.clear()
        last = notice = undefined
      }
      continue
    }
    const start = readStart(message, sessionKey)
    if (start && !starts.has(start.taskId)) starts.set(start.taskId, start)
    // There is no `continue` here, because a result of the `message` tool can report a start and
    // carry a delivery too.
    if (start) {
      open.add(start.taskId)
      last = start
    }
    if (open.size === 0) continue

    const isAssistant = roleOf(message) === "assistant"
    // Without a notice before it, this is an ordinary reply, with files of its own.
    if (isAssistant && !notice) continue
    const { candidates, caption } = readDelivery(message)
    // After a successful notice, a reply without images, such as "Soon", is passed over and the
    // notice stays in force for the next reply. After a failed one, the text is the result.
    const isStillToCome = isAssistant && candidates.length === 0 && notice && !notice.hasFailed
    if ((caption === undefined && candidates.length === 0) || isStillToCome) continue
    const task = notice ? starts.get(notice.taskId) : last
    // The count of completions tells apart messages that have neither an id nor a timestamp.
    const id = message.id ?? message.timestamp ?? completions.size
    const evidenceId = `transcript:${sessionKey}:${id}:${joinedKeys(candidates)}`
    if (completions.has(evidenceId)) continue
    const transcriptMessageId = trimmedText(message.id)
    completions.set(evidenceId, {
      sessionKey,
      source: "transcript-history",
      historical: true,
      ...(task && { taskId: task.taskId }),
      ...(task?.toolCallId && { toolCallId: task.toolCallId }),
      evidenceId,
      ...captionFields(caption),
      candidates,
      ...(transcriptMessageId && { transcriptMessageId }),
    })
    // One reply settles a noticed task, and later replies are ordinary again. A tool's delivery
    // leaves the task open, so further deliveries can follow.
    if (isAssistant && task) {
      open.delete(task.taskId)
      notice = undefined
    }
  }
  return { starts: [...starts.values()], completions: [...completions.values()] }
}

function readStart(message: Message, sessionKey: string): ImageGenerationStart | undefined {
  // Output of other tools is ignored, even if it quotes the text of a start.
  if (!isToolResult(message) || !["message", "image_generate"].includes(String(message.toolName))) return
  const taskId = startedTaskId(textOfBlocks(message.content))
  return taskId ? startOf(sessionKey, taskId, trimmedText(message.toolCallId)) : undefined
}

interface Delivery {
  candidates: ImageCandidate[]
  caption?: string
}

function readDelivery(message: Message): Delivery {
  if (roleOf(message) === "assistant") {
    const text = textOfBlocks(message.content)
    return { candidates: referencedImages(text), caption: replyCaption(text) }
  }
  // Only details that report a delivery to the chat count. deliveryCaption makes the same check
  // for the text.
  const details = asRecord(message.details)
  if (!isToolResult(message) || message.toolName !== "message" || !details) return { candidates: [] }
  return {
    candidates: isChatDelivery(details) ? collectImageCandidates(details) : [],
    caption: deliveryCaption([details]),
  }
}
