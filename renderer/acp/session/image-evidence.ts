import type { AcpSessionUpdateEnvelope } from "../../../common/acp-events.ts"

/**
 * Images of background tasks reach the page outside of the conversation. The module that adds them to the timeline
 * registers itself as `imageEvidence.source`. Without one, the calls are skipped.
 */
export interface ImageEvidenceSource {
  /** Called when the session's timeline is built from scratch: what was known of its tasks is void. */
  sessionStarted(sessionKey: string): void
  /** If the session of the updates is in the background, their images are added when it is shown. */
  updatesApplied(updates: readonly AcpSessionUpdateEnvelope[]): void
  /** Adds the images that arrived before the session was shown. */
  sessionShown(sessionKey: string): void
  /** Searches the gateway's transcript for images. */
  readTranscript(request: {
    sessionKey: string
    messages: readonly unknown[]
    isCurrent: () => boolean
  }): TranscriptImages
  /** Whether a task of the shown session has yet to deliver its image. */
  hasOpenTasks(sessionKey: string): boolean
}

export interface TranscriptImages {
  /** Paths and URLs of the images, which must not be shown again as files. */
  candidates: ReadonlySet<string>
  /** Adds the images to the timeline. */
  project(): Promise<void>
}

export const imageEvidence: { source?: ImageEvidenceSource } = {}
