import type {
  AcpPermissionRequestEnvelope,
  AcpRunRecoveryEnvelope,
  AcpSessionUpdateEnvelope,
} from "../../../common/acp-events.ts"
import type { AcpTimeline } from "../timeline/types.ts"

export interface TurnTiming {
  /** Measured here, or read from the gateway's transcript. */
  source: "live" | "transcript"
  status: "running" | "complete"
  startedAtMs?: number
  durationMs?: number
}

export type PromptDelivery = { status: "queued" } | { status: "failed"; error: string }

export interface PromptMedia {
  filePath: string
  stagingId: string
  fileName: string
  mimeType: string
}

/** What the composer hands over; every sending of it gets an attempt id of its own. */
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
  /** Milliseconds. Nothing for one that went back to the composer: only a prompt that stands in its chat makes it one. */
  sentAt?: number
}

/** What the page knows of a prompt on its way. `kept-prompts.ts` has them all. */
export interface KeptPrompt extends SentPrompt {
  /**
   * - waiting: goes out as soon as its chat is open and nothing runs in it.
   * - sent: the host has it. `run` says how it fares once that is not simply well.
   * - failed: shown as such, for the user to repeat.
   * - returned: refused, and back in the composer. Sent again it is still the same message.
   * - withdrawn: returned, and another one was sent in its place. Of both, the chat shows only that one.
   * - unclear: an earlier page or load left it behind. The transcript tells what became of it.
   */
  stage: "waiting" | "sent" | "failed" | "returned" | "withdrawn" | "unclear"
  /** The load of the chat that it belongs to; without one, whichever comes next. */
  generation?: number
  /** Each sending has one of its own. None for a prompt whose answer goes to an earlier page. */
  promptAttemptId?: string
  startedAtMs?: number
  /** The host's answer to the sending hasn't come. */
  isOpen?: boolean
  run?: AcpRunRecoveryEnvelope
  error?: string
  /** Read from the transcript, where it is kept already. */
  isFromTranscript?: boolean
  /** How often the page has sent it again by itself. */
  resendings?: number
  /** The composer takes it back when it is refused. */
  goesBack?: boolean
  /** Called when the first sending is over. */
  onSettled?: (isAccepted: boolean) => void
  /** Called when a report tells the end of the run. */
  onRunEnd?: () => void
}

/** The chat that is shown. */
export interface AcpSessionState {
  activeSessionKey: string | null
  workspaceRoot: string | null
  cwd: string | null
  /** It was loaded to be read: its folder is gone. */
  withoutFolder: boolean
  generation: number
  loading: boolean
  sending: boolean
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
  /** True when the session is shown, false on failure or when a newer load overtook this one. */
  loadSession(place: SessionPlace & { createIfMissing?: boolean }): Promise<boolean>
  /**
   * Takes a prompt for the session that is shown, also while it is still being loaded. Settles at the end of the whole
   * turn, or at once when the prompt has to wait for another. False when the prompt has to be given again.
   */
  sendPrompt(prompt: AcpPrompt): Promise<boolean>
  retryPrompt(messageId: string): Promise<boolean>
  continueRun(): void
  cancel(): Promise<void>
  respondPermission(requestId: string, optionId: string): Promise<void>
  applyRecoveryEnvelope(envelope: AcpRunRecoveryEnvelope): void
  applyUpdateEnvelope(envelope: AcpSessionUpdateEnvelope): void
  applyPermissionRequest(envelope: AcpPermissionRequestEnvelope): void
  clearError(): void
}

export type AcpSessionStore = AcpSessionState & AcpSessionActions
