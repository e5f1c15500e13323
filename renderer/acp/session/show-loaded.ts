import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { listPendingAttachments } from "../timeline/attachments.ts"
import { reduceAcpSessionUpdates, type SessionUpdate } from "../timeline/reducer.ts"
import { createEmptyAcpTimeline } from "../timeline/timeline.ts"
import { resolvePendingAttachments } from "./attachments.ts"
import { backgroundSessions, contentOf, type SessionContent } from "./background.ts"
import { applyEvents } from "./events.ts"
import { imageEvidence } from "./image-evidence.ts"
import { showPromptsOf } from "./prompt-outbox.ts"
import { sendWaitingPrompt } from "./prompts.ts"
import { restorePrompts } from "./restore-prompts.ts"
import { getSession, setSession } from "./state.ts"
import { supplementSession } from "./transcript/supplement.ts"
import { adoptUnknownRun } from "./unknown-run.ts"
import { visit } from "./visit.ts"

type LoadAnswer = Extract<AcpLoadResult, { success: true }>

interface Loaded {
  answer: LoadAnswer
  /** What a scheduled task wrote, in case the agent doesn't know the session. */
  cronUpdates?: readonly SessionUpdate[]
}

/** Shows the loaded session, merged with its background updates. */
export function showLoadedSession(request: AcpLoadRequest, { answer, cronUpdates = [] }: Loaded): void {
  const { sessionKey } = request
  const known = backgroundSessions.get(sessionKey)
  const content = contentOfLoaded(sessionKey, answer)
  backgroundSessions.delete(sessionKey)
  const { generation } = content
  if (content.timeline.itemOrder.length === 0) {
    content.timeline = reduceAcpSessionUpdates(content.timeline, cronUpdates)
  }
  setSession({ ...content, loading: false, error: null })
  resolvePendingAttachments({ sessionKey, generation }, listPendingAttachments(content.timeline))
  if (known?.generation !== generation && !content.pendingImageGenerationTaskIds.length) {
    imageEvidence.source?.sessionStarted(sessionKey)
  }
  imageEvidence.source?.updatesShown(updatesOf(sessionKey, answer, generation))
  imageEvidence.source?.sessionShown(sessionKey)
  if (answer.resumedActivePrompt) adoptUnknownRun(sessionKey)
  showPromptsOf(sessionKey)
  applyEvents(visit.heldEvents.splice(0))
  restorePrompts(sessionKey)

  if (!request.createIfMissing && !getSession().recovery) supplementSession({ sessionKey, generation })
  sendWaitingPrompt(sessionKey)
}

/** Builds the session's state from the response. If its reply is still running, continues from the background copy. */
export function contentOfLoaded(sessionKey: string, answer: LoadAnswer): SessionContent {
  const known = backgroundSessions.get(sessionKey)
  const generation = answer.generation ?? known?.generation ?? getSession().generation
  const isContinued = answer.resumedActivePrompt && known?.generation === generation
  const before: SessionContent = isContinued
    ? contentOf(known)
    : {
        generation,
        timeline: createEmptyAcpTimeline(sessionKey, generation),
        pendingImageGenerationTaskIds: known?.pendingImageGenerationTaskIds ?? [],
        turnTimingsByUserMessageId: {},
      }
  const updates = updatesOf(sessionKey, answer, generation)
  return { ...before, timeline: reduceAcpSessionUpdates(before.timeline, updates) }
}

const updatesOf = (sessionKey: string, { sessionUpdates = [] }: LoadAnswer, generation: number) =>
  sessionUpdates.filter(envelope => envelope.sessionKey === sessionKey && envelope.generation === generation)
