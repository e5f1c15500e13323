/*
 * Turns live gateway input, either chat messages or runtime events, into evidence of generated
 * images. Each reader unwraps its input, works out the run, session and image task, rejects failed
 * tool results, and gathers a caption and candidates from the places that its format allows. Both
 * end in evidenceOf, which removes repeated images, refuses a find with neither image nor caption,
 * and builds the evidence id. Nothing is remembered between calls, so a repeated report yields
 * evidence again.
 */
import { imageTaskIdFromKey } from "../../../chat-state/image-task-ids.ts"
import { asRecord, asText } from "../../timeline/typed-fields.ts"
import { attachedFiles, collectImageCandidates, type ImageCandidate, withoutRepeated } from "./candidates.ts"
import { carriesMedia, deliveryCaption, isFailedDelivery } from "./delivery-status.ts"
import { captionFields, type ImageGenerationEvidence, joinedKeys } from "./evidence.ts"
import { isToolResult, roleOf, textOfBlocks, trimmedText } from "./gateway-fields.ts"
import { referencedImages, replyCaption } from "./replies.ts"

/** Reads an event that the gateway sends to its chat clients: wrapped in a payload, as it is, or as a bare message. */
export function imageGenerationEvidenceFromChatMessage(value: unknown): ImageGenerationEvidence | undefined {
  const payload = asRecord(value)
  if (!payload) return undefined
  // Accepts { message: { message: m } }, { message: m } and m itself. In the last two, `inner` is
  // undefined and the event doubles as the message. Ids and state can be on either level, so they
  // are looked up on the event first and then on the payload.
  const event = asRecord(payload.message) ?? payload
  const inner = asRecord(event.message)
  const message = inner ?? event
  const details = asRecord(message.details)

  const runId = trimmedText(event.runId) ?? trimmedText(payload.runId) ?? "unknown-run"
  const sessionKey = trimmedText(event.sessionKey) ?? trimmedText(payload.sessionKey)
  const taskId = imageTaskIdFromKey(runId) ?? imageTaskIdFromKey(sessionKey)

  const isAssistant = roleOf(message) === "assistant"
  const state = trimmedText(event.state) ?? trimmedText(payload.state)
  const isFinalReply = isAssistant && state?.toLowerCase() === "final"
  // Text counts only in the final reply of an image task. For other messages the reply is empty,
  // which gives neither references nor a caption, so an ordinary answer that mentions a MEDIA:
  // path isn't taken for a delivery.
  const reply = taskId && isFinalReply ? textOfBlocks(message.content) : ""
  const references = referencedImages(reply)
  const files = isAssistant ? attachedFiles(message) : []

  const isDelivery = isToolResult(message) && message.toolName === "message"
  // A bare event has a state and names media itself, with no message inside.
  const isBare = !inner && Boolean(trimmedText(event.state)) && carriesMedia(event)
  const said = replyCaption(reply)
  if (!isDelivery && files.length === 0 && !isBare && said === undefined && references.length === 0) return
  const hasFailed =
    message.isError === true || isFailedDelivery(message) || Boolean(details && isFailedDelivery(details))
  if (isToolResult(message) && hasFailed) return

  // The order of candidates matters: of two with the same key, evidenceOf keeps the first, along
  // with its type, and the evidence id lists the keys in this order.
  return evidenceOf({
    sessionKey,
    source: "gateway-chat-message",
    taskId,
    origin: `gateway:${runId}`,
    caption: isDelivery ? deliveryCaption([message, details]) : said,
    candidates: [
      ...(isBare ? collectImageCandidates(event) : []),
      ...(isDelivery ? collectImageCandidates(message) : []),
      ...files,
      ...references,
      ...(isDelivery ? collectImageCandidates(details) : []),
    ],
  })
}

/** Reads an event of an agent's run: a delivery by its `message` tool, or the final reply of an image task. */
export function imageGenerationEvidenceFromRuntimeEvent(value: unknown): ImageGenerationEvidence | undefined {
  const event = asRecord(value)
  if (!event) return undefined
  const sessionKey = trimmedText(event.sessionKey)
  const runId = trimmedText(event.runId) ?? "unknown-run"
  const common = { sessionKey, source: "runtime-event", origin: `runtime:${event.type}:${runId}` } as const

  if (event.type === "tool.completed" && event.name === "message") {
    const [result, meta] = [asRecord(event.result), asRecord(event.meta)]
    // Caption and images can be on any of these levels. The outermost chat delivery with a text
    // supplies the caption, but a failure on one level rejects the whole event.
    const records = [event, result, asRecord(result?.details), meta, asRecord(meta?.details)].filter(
      record => record !== undefined,
    )
    if (event.isError === true || records.some(isFailedDelivery)) return undefined
    return evidenceOf({
      ...common,
      taskId: imageTaskIdFromKey(sessionKey) ?? imageTaskIdFromKey(runId),
      toolCallId: trimmedText(event.toolCallId),
      caption: deliveryCaption(records),
      candidates: records.flatMap(collectImageCandidates),
    })
  }
  // Unlike for a tool's delivery, the session key isn't consulted here: only a run id that names
  // an image task makes the text a result.
  const taskId = imageTaskIdFromKey(runId)
  if (event.type !== "assistant.delta" || !taskId) return undefined
  if (trimmedText(event.phase)?.toLowerCase() !== "final_answer") return undefined
  // The full text wins over the delta, which is used if the text is blank or missing. Trimming is
  // just the test; the caption is made from the untrimmed text.
  const text = trimmedText(event.text) ? asText(event.text)! : (asText(event.delta) ?? "")
  return evidenceOf({
    ...common,
    taskId,
    caption: replyCaption(text),
    candidates: [...collectImageCandidates(event), ...referencedImages(text)],
  })
}

/**
 * What a reader has gathered. An undefined caption means that none came, and `origin` is the start
 * of the evidence id.
 */
interface Found extends Pick<ImageGenerationEvidence, "sessionKey" | "source" | "taskId" | "toolCallId"> {
  origin: string
  caption: string | undefined
  candidates: ImageCandidate[]
}

function evidenceOf(found: Found): ImageGenerationEvidence | undefined {
  const { sessionKey, source, taskId, toolCallId, origin, caption } = found
  const candidates = withoutRepeated(found.candidates)
  // Must come before captionFields, which replaces a missing caption with the default one. With
  // the origin "gateway:r", the id becomes "gateway:r:/a.png" for one image and
  // "gateway:r:text-only" for a caption alone.
  if (caption === undefined && candidates.length === 0) return undefined
  return {
    ...(sessionKey && { sessionKey }),
    source,
    ...(taskId && { taskId }),
    ...(toolCallId && { toolCallId }),
    evidenceId: `${origin}:${joinedKeys(candidates)}`,
    ...captionFields(caption),
    candidates,
  }
}
