import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { listPendingAttachments } from "../timeline/attachments.ts"
import { reduceAcpSessionUpdates, type SessionUpdate } from "../timeline/reducer.ts"
import { createEmptyAcpTimeline } from "../timeline/timeline.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { resolvePendingAttachments } from "./attachments.ts"
import { runningPart } from "./background.ts"
import { applyEvents } from "./events.ts"
import { imageEvidence } from "./image-evidence.ts"
import { type BackgroundSession, backgroundSessions, visit } from "./memory.ts"
import { dequeuePrompt, restorePrompts } from "./prompts.ts"
import { isRunActive } from "./run-state.ts"
import { getSession, setSession } from "./state.ts"
import { supplementSession } from "./transcript/supplement.ts"
import { runningTiming } from "./unfinished-runs.ts"

interface Loaded {
  answer: Extract<AcpLoadResult, { success: true }>
  /** What a scheduled task wrote, for a session that the agent knows nothing of. */
  cronUpdates?: readonly SessionUpdate[]
}

/** Shows what the host has loaded, together with what went on in the background. */
export function showLoadedSession(request: AcpLoadRequest, loaded: Loaded): void {
  const { sessionKey } = request
  const { answer, cronUpdates = [] } = loaded
  const known = backgroundSessions.get(sessionKey)
  backgroundSessions.delete(sessionKey)
  const generation = answer.generation ?? known?.generation ?? getSession().generation
  const isContinued =
    known?.generation === generation && Boolean(known.recovery || answer.resumedActivePrompt)
  const continued = isContinued ? known : undefined

  const updates = (answer.sessionUpdates ?? []).filter(
    envelope => envelope.sessionKey === sessionKey && envelope.generation === generation,
  )
  const before = continued?.timeline ?? createEmptyAcpTimeline(sessionKey, generation)
  let timeline = reduceAcpSessionUpdates(before, updates)
  if (timeline.itemOrder.length === 0) timeline = reduceAcpSessionUpdates(timeline, cronUpdates)

  const begun = beginAnew(known, answer.resumedActivePrompt ? timeline : undefined)
  setSession({
    ...(continued ? runningPart(continued) : begun),
    loading: false,
    error: null,
    generation,
    timeline,
  })
  resolvePendingAttachments({ sessionKey, generation }, listPendingAttachments(timeline))
  if (!continued && !known?.pendingImageGenerationTaskIds.length) {
    imageEvidence.source?.sessionStarted(sessionKey)
  }
  imageEvidence.source?.sessionShown(sessionKey)
  imageEvidence.source?.updatesShown(updates)
  applyEvents(visit.heldEvents.splice(0))

  if (!request.createIfMissing && !continued?.recovery) supplementSession({ sessionKey, generation })
  restorePrompts(sessionKey)
  dequeuePrompt(sessionKey)
}

/** What a session keeps that the host has loaded from the beginning. */
function beginAnew(known: BackgroundSession | undefined, unfinished: AcpTimeline | undefined) {
  const question = unfinished && lastQuestion(unfinished)
  return {
    sending: unfinished !== undefined,
    recovering: false,
    // A run that waits for the user to confirm it can still end.
    recovery: known?.recovery && !isRunActive(known.recovery) ? known.recovery : null,
    pendingImageGenerationTaskIds: known?.pendingImageGenerationTaskIds ?? [],
    turnTimingsByUserMessageId: question ? { [question]: runningTiming() } : {},
    promptDeliveries: {},
  }
}

function lastQuestion({ itemOrder, itemsById }: AcpTimeline): string | undefined {
  for (const id of itemOrder.toReversed()) {
    const item = itemsById.get(id)
    if (item?.kind === "message-segment" && item.role === "user") return item.messageId
  }
}
