import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"
import { changeSession } from "../session/background-sessions.ts"
import { type ImageEvidenceSource, imageEvidence } from "../session/image-evidence.ts"
import { getSession } from "../session/session-store.ts"
import { trace } from "../session/trace.ts"
import { projectImageGenerationCompletion } from "./add-images.ts"
import { forgetDeliveries, isDelivered, isDeliveryPending } from "./deliveries.ts"
import {
  type ImageGenerationEvidence,
  type ImageGenerationStart,
  imageGenerationEvidenceKey,
} from "./evidence/evidence.ts"
import {
  imageGenerationEvidenceFromChatMessage,
  imageGenerationEvidenceFromRuntimeEvent,
} from "./evidence/from-gateway-events.ts"
import {
  imageGenerationEvidenceFromUpdate,
  imageGenerationStartFromUpdate,
} from "./evidence/from-session-updates.ts"
import { imageGenerationFromTranscript } from "./evidence/from-transcript.ts"
import { addImageWhenShown, takeHeldImages } from "./held-images.ts"
import { forgetTasks, noteTask } from "./image-tasks.ts"

/**
 * Adds images of background tasks to their chats. The agent requests an image and continues, and the gateway reports
 * the finished image in several ways. `evidence/` parses the reports, `image-tasks.ts` knows which chat requested an
 * image, and `add-images.ts` adds it there.
 */
const evidenceSource: ImageEvidenceSource = {
  sessionStarted(sessionKey) {
    forgetTasks(sessionKey)
    forgetDeliveries(sessionKey)
  },
  updatesApplied: handleUpdates,
  sessionShown: sessionKey => takeHeldImages(sessionKey).forEach(addImage),
  readTranscript,
  hasOpenTasks(sessionKey) {
    const { activeSessionKey, pendingImageGenerationTaskIds } = getSession()
    return activeSessionKey === sessionKey && pendingImageGenerationTaskIds.length > 0
  },
}
imageEvidence.source = evidenceSource

export const addImageOfChatEvent = (event: unknown) => addImage(imageGenerationEvidenceFromChatMessage(event))
export const addImageOfRuntimeEvent = (event: unknown) =>
  addImage(imageGenerationEvidenceFromRuntimeEvent(event))

function addImage(evidence: ImageGenerationEvidence | undefined): void {
  if (!evidence) return
  addImageWhenShown(evidence).catch(error => console.error("An image could not be shown:", error))
}

function handleUpdates(updates: readonly AcpSessionUpdateEnvelope[]): void {
  for (const envelope of updates) {
    const { historical = false, generation } = envelope
    const start = imageGenerationStartFromUpdate(envelope)
    if (start && recordStart(start, generation, { historical }) && !historical) {
      changeSession(envelope, ({ pendingImageGenerationTaskIds: pending }) => ({
        pendingImageGenerationTaskIds: [...pending, start.taskId],
      }))
    }
    addImage(imageGenerationEvidenceFromUpdate(envelope))
  }
}

function recordStart(
  start: ImageGenerationStart,
  generation: number,
  details: { historical: boolean; source?: string },
): boolean {
  if (!noteTask(start, details.historical)) return false
  const { sessionKey, taskId, toolCallId } = start
  const task = { taskId, ...(toolCallId && { toolCallId }) }
  trace("image-generation:start-detected", "projection", { sessionKey, generation }, { ...task, ...details })
  return true
}

let readings = 0

function readTranscript({
  sessionKey,
  messages,
  isCurrent,
}: Parameters<ImageEvidenceSource["readTranscript"]>[0]) {
  const { starts, completions } = imageGenerationFromTranscript(messages, sessionKey)
  const reservationOwner = `transcript:${++readings}`
  return {
    candidates: new Set(completions.flatMap(({ candidates }) => candidates.map(({ key }) => key))),
    async project() {
      if (!isCurrent()) return
      const { generation } = getSession()
      const details = { historical: true, source: "transcript-history" }
      for (const start of starts) recordStart(start, generation, details)
      for (const completion of completions.toReversed()) {
        if (!isCurrent()) return
        const key = imageGenerationEvidenceKey(completion)
        if (isDelivered(getSession().timeline, key) || isDeliveryPending(key)) continue
        const staleReason = "stale-transcript-supplement"
        await projectImageGenerationCompletion(completion, { isCurrent, staleReason, reservationOwner })
      }
    },
  }
}
