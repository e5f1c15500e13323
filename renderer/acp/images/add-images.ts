import i18next from "i18next"
import { runInQueue } from "../../chat-view/media/image-queue.ts"
import { setTimeline } from "../session/attachments.ts"
import { getSession, isShownAndLoaded } from "../session/session-store.ts"
import { trace } from "../session/trace.ts"
import { insertImageGenerationSegment } from "../timeline/synthetic-segments.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import {
  captionOf,
  isDelivered,
  lockDelivery,
  noteCaption,
  noteDelivered,
  ownsDelivery,
  setCaptionIfBetter,
  unlockDelivery,
} from "./deliveries.ts"
import {
  defaultCaption,
  type ImageGenerationEvidence,
  imageGenerationEvidenceKey,
} from "./evidence/evidence.ts"
import { drawImages, findFiles } from "./find-images.ts"
import {
  findImageSegmentByMedia,
  imageItemId,
  imageMessageId,
  replaceImageGenerationCaption,
} from "./image-segments.ts"
import { findTask, namedTaskId, tasksOf } from "./image-tasks.ts"

interface ProjectionOptions {
  isCurrent?: () => boolean
  /** The reason to trace if the attempt is outdated. */
  staleReason?: string
  /** A name for this attempt, which then takes the images over from any other. */
  reservationOwner?: string
}

/**
 * Adds the images that the evidence names to the shown chat, once, below the call that requested them. Returns false if
 * the user left the chat before they were ready.
 */
export async function projectImageGenerationCompletion(
  evidence: ImageGenerationEvidence,
  options: ProjectionOptions = {},
): Promise<boolean> {
  const { isCurrent = () => true, staleReason, reservationOwner } = options
  const { activeSessionKey, generation } = getSession()
  const sessionKey = activeSessionKey ?? ""
  const named = namedTaskId(evidence)
  const task = findTask(sessionKey, evidence)
  const record = (event: string, details: Record<string, unknown> = {}) => {
    const { source, historical = false, candidates } = evidence
    const taskId = task?.taskId ?? named
    const common = { source, historical, candidateCount: candidates.length, ...(taskId && { taskId }) }
    trace(`image-generation:${event}`, "projection", { sessionKey, generation }, { ...common, ...details })
  }
  const reject = (reason: string) => {
    record("projection-rejected", { reason })
    return true
  }

  if (!isCurrent()) return reject(staleReason ?? "stale-projection")
  const isOfChat = named ? task : !evidence.sessionKey || evidence.sessionKey === sessionKey
  if (!isOfChat) return reject("no-session-match")
  if (!task) return reject("no-fresh-context")
  if (evidence.candidates.length === 0 && !evidence.authoritativeCaption) return reject("no-candidates")

  const { taskId } = task
  const key = imageGenerationEvidenceKey({ ...evidence, sessionKey, taskId })
  if (evidence.authoritativeCaption) noteCaption(key, evidence)

  /** Shows the timeline, and marks the task as finished. */
  const finish = (timeline: AcpTimeline) => {
    const { pendingImageGenerationTaskIds: pending } = getSession()
    setTimeline(timeline, { pendingImageGenerationTaskIds: pending.filter(id => id !== taskId) })
  }

  const owner = lockDelivery(getSession().timeline, key, reservationOwner)
  if (!owner) {
    const { timeline } = getSession()
    const caption = evidence.authoritativeCaption && captionText(key)
    const captioned = caption ? replaceImageGenerationCaption(timeline, imageItemId(key), caption) : timeline
    record("projection-deduped")
    if (isDelivered(timeline, key)) finish(captioned)
    else if (captioned !== timeline) setTimeline(captioned)
    return true
  }

  const isActive = () => isShownAndLoaded(sessionKey, generation)
  const isWanted = () => ownsDelivery(key, owner) && isCurrent() && isActive()
  const drop = (reason: string) => {
    unlockDelivery(key, owner)
    const isLeft = !isActive()
    const details = isLeft ? { latestGeneration: getSession().generation } : {}
    record("projection-dropped", { reason: staleReason ?? reason, ...details })
    return !isLeft
  }
  const search = { sessionKey, generation, isWanted, record }
  const found = await runInQueue(async () => {
    const resolved = isWanted() ? await findFiles(evidence, search) : undefined
    return resolved && { ...resolved, images: await drawImages(resolved.files, search) }
  })
  if (!found) return drop("stale-resolution")
  if (!isWanted()) return drop(isActive() ? "stale-projection" : "stale-generation")

  const { files, images } = found
  const missingCount = found.missing + files.length - images.length
  const endDelivery = (itemId: string) =>
    // Later evidence can still add the missing images.
    missingCount > 0 ? unlockDelivery(key, owner) : noteDelivered(key, itemId)

  const { timeline } = getSession()
  const same = findImageSegmentByMedia(timeline, images)
  if (same) {
    const caption = captionOf(key)
    const isBetter = caption && setCaptionIfBetter(same.compat?.evidenceId ?? "", caption)
    const text = isBetter && captionText(key)
    finish(text ? replaceImageGenerationCaption(timeline, same.id, text) : timeline)
    endDelivery(same.id)
    record("projection-deduped", { reason: "resolved-media-identity" })
    return true
  }

  const caption =
    captionText(key) ?? i18next.t(`chat:imageGeneration.${readyText(images.length, missingCount)}`)
  const calls = [evidence.toolCallId, task.toolCallId, tasksOf(sessionKey).at(-1)?.toolCallId]
  finish(
    insertImageGenerationSegment(timeline, {
      messageId: imageMessageId(key),
      evidenceId: key,
      parts: [{ kind: "markdown", text: caption }, ...images],
      afterItemId: calls.map(id => `tool:${id}`).find(id => timeline.itemsById.get(id)),
    }),
  )
  endDelivery(imageItemId(key))
  record("projection-appended", { imageCount: images.length, missingCount })
  return true
}

/** Returns undefined for the gateway's default caption, which is replaced by a translation. */
function captionText(key: string): string | undefined {
  const text = captionOf(key)?.text
  return text?.trim() === defaultCaption ? undefined : text
}

function readyText(imageCount: number, missingCount: number) {
  if (missingCount === 0) return "generatedReady"
  return imageCount === 0 ? "previewUnavailable" : "generatedReadyWithMissing"
}
