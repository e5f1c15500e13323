import type { ResolvedAttachment } from "../../../common/host/files.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { withoutUndefined } from "../../core/host/methods.ts"
import {
  applyAttachmentResolution,
  listPendingAttachments,
  moveTimelineToGeneration,
  newlyPendingAttachments,
  type PendingAttachment,
} from "../timeline/attachments.ts"
import type { AcpTimeline } from "../timeline/types.ts"
import { movePrompts } from "./prompt-outbox.ts"
import { getSession, isShownAndLoaded, setSession } from "./session-store.ts"
import type { AcpSessionState, SessionRef } from "./types.ts"

const pendingResolutions = new Set<string>()

/** Resolves attachments through the host, in the background. Skips those that are already being resolved. */
export function resolvePendingAttachments(session: SessionRef, entries: readonly PendingAttachment[]): void {
  const { sessionKey, generation } = session
  for (const { attachment, fingerprint: expectedFingerprint } of entries) {
    const { attachmentId } = attachment
    const key = JSON.stringify([sessionKey, generation, attachmentId, expectedFingerprint])
    if (pendingResolutions.has(key)) continue
    pendingResolutions.add(key)
    const { name, mimeType, size, ...reference } = attachment.reference
    resolveAttachment({ ...session, ...reference }, { name, mimeType, size })
      .then(result => {
        pendingResolutions.delete(key)
        if (!isShownAndLoaded(sessionKey, generation)) return
        const resolution = { attachmentId, expectedFingerprint, result }
        setSession({ timeline: applyAttachmentResolution(getSession().timeline, resolution) })
      })
      .catch(error => console.error("An attachment could not be shown:", error))
  }
}

interface AttachmentReference extends SessionRef {
  uri: string
  stagingId?: string
  transcriptMessageId?: string
}

/** Asks the host for the file of an attachment. Never rejects: a missing file is a result as well. */
export async function resolveAttachment(
  { sessionKey, generation, uri, stagingId, transcriptMessageId }: AttachmentReference,
  details: { name: string; mimeType?: string; size?: number },
): Promise<ResolvedAttachment> {
  const ref = withoutUndefined({ sessionKey, generation, uri, stagingId, transcriptMessageId })
  try {
    return await hostApi.files.resolveAttachment(withoutUndefined({ ref, ...details }))
  } catch {
    return { ok: false, displayName: details.name, error: "operationFailed" }
  }
}

/** Shows a changed timeline and resolves its new attachments. */
export function setTimeline(timeline: AcpTimeline, changes: Partial<AcpSessionState> = {}): void {
  const { activeSessionKey: sessionKey, generation, timeline: before } = getSession()
  setSession({ ...changes, timeline })
  if (sessionKey) {
    resolvePendingAttachments({ sessionKey, generation }, newlyPendingAttachments(before, timeline))
  }
}

/** Continues the session under a new generation. What is shown stays. */
export function adoptGeneration(generation: number | undefined): void {
  const { activeSessionKey: sessionKey, timeline, generation: known } = getSession()
  if (!sessionKey || generation === undefined || generation === known) return
  const moved = moveTimelineToGeneration(timeline, generation)
  setSession({ generation, timeline: moved })
  movePrompts(sessionKey, generation)
  resolvePendingAttachments({ sessionKey, generation }, listPendingAttachments(moved))
}
