import type {
  AcpPermissionRequestEnvelope,
  AcpRunRecoveryEnvelope,
  AcpSessionUpdateEnvelope,
} from "../../../common/acp-events.ts"
import type { AcpTimeline } from "../timeline/types.ts"

/** One load of a chat. */
export interface SessionRef {
  sessionKey: string
  generation: number
}

export interface TurnTiming {
  /** Measured by this page, or read from the gateway's transcript. */
  source: "live" | "transcript"
  status: "running" | "complete"
  startedAtMs?: number
  durationMs?: number
}

export type PromptDelivery = { status: "queued" } | { status: "failed"; error: string }

/** An attached file of any type. */
export interface PromptMedia {
  /** The path of the staged copy. */
  filePath: string
  stagingId: string
  fileName: string
  mimeType: string
}

/** What the composer submits. */
export interface AcpPrompt {
  sessionKey: string
  cwd: string
  message: string
  modelRef?: string
  media?: PromptMedia[]
  messageId?: string
}

export interface SentPrompt extends AcpPrompt {
  messageId: string
  /**
   * Milliseconds since 1970. Undefined if the prompt went back to the composer, or was read from the transcript: such a
   * prompt alone doesn't put its chat into the list.
   */
  sentAt?: number
}

/** A prompt with its delivery state. The `outbox` holds all of them. */
export interface OutboxPrompt extends SentPrompt {
  /**
   * The delivery state. It has nothing to do with the staging of files.
   *
   * - waiting: queued until its chat is loaded and idle.
   * - sent: the host has it. `run` is set once the host has reported that the run is being recovered, blocked or over.
   * - failed: shown as failed, for the user to retry.
   * - returned: rejected, and back in the composer. Sent again unchanged, it keeps its message id.
   * - withdrawn: dismissed, or returned and then replaced by another prompt. The chat doesn't show it.
   * - unclear: left behind by an earlier page or load, or by a later prompt. The transcript tells what became of it.
   */
  stage: "waiting" | "sent" | "failed" | "returned" | "withdrawn" | "unclear"
  /** The load of the chat that it belongs to. If absent, the next one. */
  generation?: number
  /** New for each attempt. Undefined if the response goes to an earlier page. */
  promptAttemptId?: string
  /** When this attempt began. `sentAt` is when the user submitted the prompt. */
  startedAtMs?: number
  /** Whether the host has yet to respond to it. */
  awaitsResponse?: boolean
  run?: AcpRunRecoveryEnvelope
  error?: string
  /** Read from the transcript, so it needn't be stored. */
  isFromTranscript?: boolean
  /** How often it was sent again to recover its run. */
  resendCount?: number
  /** The composer takes it back if it is rejected. */
  returnsToComposer?: boolean
  /** Settles the pending `sendPrompt` of a prompt that was submitted while its chat was loading. */
  onSettled?: (isAccepted: boolean) => void
  onRunEnd?: () => void
}

/** The shown chat. */
export interface AcpSessionState {
  /**
   * The chat that is loaded, or being loaded. Null after a failure. The chat store's `currentSessionKey` is the one
   * that the user has opened.
   */
  activeSessionKey: string | null
  workspaceRoot: string | null
  cwd: string | null
  /** The chat's folder is gone, so it can only be read. */
  withoutFolder: boolean
  generation: number
  loading: boolean
  sending: boolean
  /** Whether the run is being recovered. The page itself reads `recovery`, which says more. */
  recovering: boolean
  recovery: AcpRunRecoveryEnvelope | null
  pendingImageGenerationTaskIds: readonly string[]
  cancelling: boolean
  error: string | null
  timeline: AcpTimeline
  turnTimingsByUserMessageId: Readonly<Record<string, TurnTiming>>
  promptDeliveries: Readonly<Record<string, PromptDelivery>>
}

export interface SessionPlace {
  sessionKey: string
  workspaceRoot: string
  cwd: string
  withoutFolder?: boolean
}

export interface AcpSessionActions {
  prepareLocalSession(place: SessionPlace): void
  /** Returns false if it failed, or if a newer load replaced this one. */
  loadSession(place: SessionPlace & { createIfMissing?: boolean }): Promise<boolean>
  /**
   * Accepts a prompt for the shown session, even while it is loading. Settles at the end of the turn, or immediately if
   * another prompt has to finish first. Returns false if it has to be submitted again.
   */
  sendPrompt(prompt: AcpPrompt): Promise<boolean>
  retryPrompt(messageId: string): Promise<boolean>
  dismissPrompt(messageId: string): void
  continueRun(): void
  cancel(): Promise<void>
  respondPermission(requestId: string, optionId: string): Promise<void>
  // For extensions. The page itself applies the host's events in batches: see `subscribeAcpHostEvents`.
  applyRecoveryEnvelope(envelope: AcpRunRecoveryEnvelope): void
  applyUpdateEnvelope(envelope: AcpSessionUpdateEnvelope): void
  applyPermissionRequest(envelope: AcpPermissionRequestEnvelope): void

  clearError(): void
}

export type AcpSessionStore = AcpSessionState & AcpSessionActions
