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

/** The chat that is shown. */
export interface AcpSessionState {
  activeSessionKey: string | null
  workspaceRoot: string | null
  cwd: string | null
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
}

export interface AcpSessionActions {
  prepareLocalSession(place: SessionPlace): void
  /** True when the session is shown, false on failure or when a newer load overtook this one. */
  loadSession(place: SessionPlace & { createIfMissing?: boolean }): Promise<boolean>
  /** Settles at the end of the whole turn; true when the prompt was queued or accepted. */
  sendPrompt(prompt: AcpPrompt): Promise<boolean>
  retryPrompt(messageId: string): Promise<boolean>
  cancel(): Promise<void>
  respondPermission(requestId: string, optionId: string): Promise<void>
  applyRecoveryEnvelope(envelope: AcpRunRecoveryEnvelope): void
  applyUpdateEnvelope(envelope: AcpSessionUpdateEnvelope): void
  applyPermissionRequest(envelope: AcpPermissionRequestEnvelope): void
  clearError(): void
}

export type AcpSessionStore = AcpSessionState & AcpSessionActions
