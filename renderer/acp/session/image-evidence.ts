import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"

/**
 * Pictures of background tasks reach the page outside the conversation. Whoever brings them into the transcript
 * puts itself in `imageEvidence.source`; as long as nobody does, the calls are skipped.
 */
export interface ImageEvidenceSource {
  /** The session is shown from its beginning: what was known of its tasks no longer holds. */
  sessionStarted(sessionKey: string): void
  /** Updates of a session that isn't shown, to be looked at when it is. */
  updatesInBackground(updates: readonly AcpSessionUpdateEnvelope[]): void
  /** Updates that are now in the shown timeline. */
  updatesShown(updates: readonly AcpSessionUpdateEnvelope[]): void
  /** The session is shown again, with all that came for it in the background. */
  sessionShown(sessionKey: string): void
  /** Looks for pictures in the gateway's transcript. */
  readTranscript(request: {
    sessionKey: string
    messages: readonly unknown[]
    /** The message that began the reply in question; without it, the whole session is. */
    liveMessageId?: string
    isCurrent: () => boolean
  }): TranscriptImages
  /** A task of the session's last reply hasn't delivered its picture yet. */
  hasOpenTasks(sessionKey: string): boolean
}

export interface TranscriptImages {
  /** The paths and addresses of the pictures: they aren't shown a second time as files. */
  candidates: ReadonlySet<string>
  /** Brings the pictures into the timeline. */
  project(): Promise<void>
}

export const imageEvidence: { source?: ImageEvidenceSource } = {}
