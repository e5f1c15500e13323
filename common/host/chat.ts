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
  /** The chat's folder is gone. What was said can be read all the same. */
  withoutFolder?: boolean
  /** The page has lost what a prompt in flight has said so far. */
  replay?: boolean
}

export interface AcpPromptRequest {
  sessionKey: string
  cwd: string
  message?: string
  modelRef?: string
  media?: ChatMediaItem[]
  messageId?: string
  promptAttemptId?: string
}

export interface AcpPermissionAnswer {
  sessionKey: string
  requestId: string
  outcome: RequestPermissionOutcome
}

/** The agent's process does not have the session open (any more). The page loads it again and repeats its request. */
export const sessionNotLoaded = "ACP session is not loaded"

/** A file was attached in an earlier run of the application. The page attaches its copy and repeats the prompt. */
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
      /** What the agent replayed while it loaded. */
      sessionUpdates?: AcpSessionUpdateEnvelope[]
      /** The session's prompt still runs, and its updates go on coming as events. */
      resumedActivePrompt?: true
    })
  | AcpFailure

export type AcpPromptResult =
  | (AcpSuccess & {
      /** Given with `recovery`: the connection broke, and the run is looked for. */
      recovering?: boolean
      recovery?: AcpRunRecoveryEnvelope
    })
  | AcpFailure

export interface ChatActions {
  sendWithMedia(payload: SendWithMediaRequest): SendWithMediaResult
  loadAcpSession(payload: AcpLoadRequest): AcpLoadResult
  /** Answers when the agent has ended its turn. */
  sendAcpPrompt(payload: AcpPromptRequest): AcpPromptResult
  cancelAcpSession(payload: { sessionKey: string }): AcpSuccess | AcpFailure
  respondAcpPermission(payload: AcpPermissionAnswer): AcpSuccess | AcpFailure
}
