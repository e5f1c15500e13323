import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { listPendingAttachments } from "../timeline/attachments.ts"
import { reduceAcpSessionUpdates, type SessionUpdate } from "../timeline/reducer.ts"
import { createEmptyAcpTimeline } from "../timeline/timeline.ts"
import { resolvePendingAttachments } from "./attachments.ts"
import { backgroundSessions, contentOf, type SessionContent } from "./background-sessions.ts"
import { applyEvents } from "./events.ts"
import { imageEvidence } from "./image-evidence.ts"
import { showPromptsOf } from "./prompt-outbox.ts"
import { sendQueuedPrompt } from "./prompts.ts"
import { restorePrompts } from "./restore-prompts.ts"
import { getSession, setSession } from "./session-store.ts"
import { supplementSession } from "./transcript/supplement.ts"
import { adoptUnknownRun } from "./unknown-run.ts"
import { visit } from "./visit.ts"

type LoadResponse = Extract<AcpLoadResult, { success: true }>

interface Loaded {
  response: LoadResponse
  /** What a scheduled task wrote, in case the agent doesn't know the session. */
  cronUpdates?: readonly SessionUpdate[]
}

/** Shows the loaded session, followed by the events that were held back while it loaded. */
export function showLoadedSession(request: AcpLoadRequest, loaded: Loaded): void {
  const { sessionKey } = request
  const background = backgroundSessions.get(sessionKey)
  const { response } = loaded
  const content = contentOfLoaded(sessionKey, loaded)
  backgroundSessions.delete(sessionKey)
  const { generation } = content
  setSession({ ...content, loading: false, error: null })
  resolvePendingAttachments({ sessionKey, generation }, listPendingAttachments(content.timeline))
  if (background?.generation !== generation && !content.pendingImageGenerationTaskIds.length) {
    imageEvidence.source?.sessionStarted(sessionKey)
  }
  imageEvidence.source?.updatesApplied(updatesOf(sessionKey, response, generation))
  imageEvidence.source?.sessionShown(sessionKey)
  if (response.resumedActivePrompt) adoptUnknownRun(sessionKey)
  showPromptsOf(sessionKey)
  applyEvents(visit.heldEvents.splice(0))
  restorePrompts(sessionKey)

  if (!request.createIfMissing && !getSession().recovery) supplementSession({ sessionKey, generation })
  sendQueuedPrompt(sessionKey)
}

/** Builds the session's state from the response. If its reply is still running, continues from the background copy. */
export function contentOfLoaded(sessionKey: string, { response, cronUpdates = [] }: Loaded): SessionContent {
  const background = backgroundSessions.get(sessionKey)
  const generation = response.generation ?? background?.generation ?? getSession().generation
  const isContinued = response.resumedActivePrompt && background?.generation === generation
  const before: SessionContent = isContinued
    ? contentOf(background)
    : {
        generation,
        timeline: createEmptyAcpTimeline(sessionKey, generation),
        pendingImageGenerationTaskIds: background?.pendingImageGenerationTaskIds ?? [],
        turnTimingsByUserMessageId: {},
      }
  const timeline = reduceAcpSessionUpdates(before.timeline, updatesOf(sessionKey, response, generation))
  const isEmpty = timeline.itemOrder.length === 0
  return { ...before, timeline: isEmpty ? reduceAcpSessionUpdates(timeline, cronUpdates) : timeline }
}

const updatesOf = (sessionKey: string, { sessionUpdates = [] }: LoadResponse, generation: number) =>
  sessionUpdates.filter(envelope => envelope.sessionKey === sessionKey && envelope.generation === generation)
