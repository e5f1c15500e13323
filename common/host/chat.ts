import type { RequestPermissionOutcome } from "@agentclientprotocol/sdk"
import type { AcpRunRecoveryEnvelope, AcpSessionUpdateEnvelope } from "../acp-events.ts"
import type { ChatAdmission } from "../chat-admission.ts"
import type { ChatMediaItem } from "../file-refs.ts"

export interface SendWithMediaRequest {
  sessionKey: string
  idempotencyKey: string
  message?: string
  modelRef?: string
  media?: ChatMediaItem[]
  deliver?: boolean
}

export type SendWithMediaResult =
  | { success: true; result?: { runId?: string; status?: string; admission?: ChatAdmission } }
  | { success: false; error: string }

export interface AcpLoadRequest {
  sessionKey: string
  workspaceRoot: string
  cwd: string
  createIfMissing?: boolean
  /** Set if the chat's folder no longer exists. Then the chat can only be read. */
  withoutFolder?: boolean
  /** Set if the page also needs the earlier updates of a running prompt, since it was reloaded. */
  replay?: boolean
}

export interface AcpPromptRequest {
  sessionKey: string
  cwd: string
  message?: string
  modelRef?: string
  media?: ChatMediaItem[]
  messageId?: string
  /** Each attempt to send the same message has its own. */
  promptAttemptId?: string
}

export interface AcpPermissionAnswer {
  sessionKey: string
  requestId: string
  outcome: RequestPermissionOutcome
}

/**
 * The error if the agent's process doesn't have the session open (any more). If it prevents a prompt, the page loads
 * the session again, and repeats the prompt.
 */
export const sessionNotLoaded = "ACP session is not loaded"

/**
 * The error if a file was attached in an earlier run of the application. The page attaches its copy, and repeats the
 * prompt.
 */
export const unknownAttachment = "Unknown ACP staged attachment"

export interface AcpFailure {
  success: false
  error: string
  errorCode?: "upstream_timeout"
}

export interface AcpSuccess {
  success: true
  generation?: number
}

export type AcpLoadResult =
  | (AcpSuccess & {
      /**
       * The updates that the agent replayed while it loaded the session. For a running prompt, and only with `replay`,
       * all updates that were sent before.
       */
      sessionUpdates?: AcpSessionUpdateEnvelope[]
      /** Set if a prompt of the session is still running. Its further updates arrive as events. */
      resumedActivePrompt?: true
    })
  | AcpFailure

export type AcpPromptResult =
  | (AcpSuccess & {
      /** Both are set if the run was lost or truncated. `recovering` is true while it is being recovered. */
      recovering?: boolean
      recovery?: AcpRunRecoveryEnvelope
    })
  | AcpFailure

export interface ChatActions {
  sendWithMedia(payload: SendWithMediaRequest): SendWithMediaResult
  loadAcpSession(payload: AcpLoadRequest): AcpLoadResult
  /** Resolves when the agent has ended its turn, or when the run is being recovered. */
  sendAcpPrompt(payload: AcpPromptRequest): AcpPromptResult
  cancelAcpSession(payload: { sessionKey: string }): AcpSuccess | AcpFailure
  respondAcpPermission(payload: AcpPermissionAnswer): AcpSuccess | AcpFailure
}
