import type { AcpSessionUpdateEnvelope } from "../../../../common/acp-events.ts"
import { startedTaskId } from "../../../chat-state/image-task-ids.ts"
import { asList, asRecord, asText } from "../../timeline/typed-fields.ts"
import { collectImageCandidates, withoutRepeated } from "./candidates.ts"
import { deliveryCaption, isChatDelivery } from "./delivery-status.ts"
import {
  captionFields,
  type ImageGenerationEvidence,
  type ImageGenerationStart,
  joinedKeys,
  startOf,
} from "./evidence.ts"
import { trimmedText } from "./gateway-fields.ts"

const updateOf = ({ notification }: AcpSessionUpdateEnvelope) =>
  asRecord((notification as { update?: unknown } | undefined)?.update) ?? {}

/** Returns the image task that a tool call has started, if any. */
export function imageGenerationStartFromUpdate(
  envelope: AcpSessionUpdateEnvelope,
): ImageGenerationStart | undefined {
  const { content, rawOutput, toolCallId } = updateOf(envelope)
  // Skips most updates early: a long chat has thousands, and few contain a tool's output.
  if (!Array.isArray(content) && typeof rawOutput !== "string") return undefined
  const texts = asList(content).map(entry => {
    const block = asRecord(asRecord(entry)?.content)
    return block?.type === "text" && trimmedText(block.text)
  })
  const taskId = startedTaskId([...texts, asText(rawOutput)].filter(Boolean).join("\n"))
  return taskId ? startOf(envelope.sessionKey, taskId, asText(toolCallId)) : undefined
}

/**
 * Returns the images that a tool call has delivered, if any. Images that the agent's replies name don't count: they are
 * shown with the reply.
 */
export function imageGenerationEvidenceFromUpdate(
  envelope: AcpSessionUpdateEnvelope,
): ImageGenerationEvidence | undefined {
  const { sessionUpdate, rawOutput, toolCallId } = updateOf(envelope)
  if (sessionUpdate !== "tool_call" && sessionUpdate !== "tool_call_update") return undefined
  const output = asRecord(rawOutput)
  const records = [output, asRecord(output?.details)].filter(record => record !== undefined)
  if (!records.some(isChatDelivery)) return undefined
  const caption = deliveryCaption(records)
  const candidates = withoutRepeated(records.flatMap(collectImageCandidates))
  if (caption === undefined && candidates.length === 0) return undefined
  const { sessionKey, historical } = envelope
  const callId = asText(toolCallId)
  return {
    sessionKey,
    source: "acp-session-update",
    ...(historical && { historical }),
    ...(callId && { toolCallId: callId }),
    evidenceId: `acp:${sessionKey}:${callId ?? "unknown-tool"}:${joinedKeys(candidates)}`,
    ...captionFields(caption),
    candidates,
  }
}
