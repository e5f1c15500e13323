import type { AcpRunRecoveryEnvelope, AcpRunRecoveryState } from "../../../common/acp-events.ts"

export interface PromptRegistration {
  sessionKey: string
  generation: number
  messageId: string
  promptAttemptId?: string
  workspaceRoot: string
  cwd: string
}

/**
 * The run of a session's latest prompt. The application follows it ("is attached" to it), and tries to continue it if
 * the connection is lost. No attached file is meant.
 */
export interface RecoveryAttachment extends PromptRegistration {
  /** The id of the prompt's first run. The gateway uses the message id for it. */
  readonly originRunId: string
  runId: string
  state: AcpRunRecoveryState
  /** The number of attempts since the run was last lost or truncated. */
  attempt: number
  /**
   * Why the run has to be continued: its connection was lost ("finalization_stalled", also the initial value), or the
   * model's output limit truncated the reply. Sent with `chat.recover`, where the gateway ignores it.
   */
  recoveryReason: "finalization_stalled" | "length_truncated"
  /** Whether the run was lost or truncated at least once. */
  recoveryStarted: boolean
  /** Whether the session has been loaded again since the run was last lost or truncated. */
  isReloaded: boolean
  /** Set while the gateway has agreed to continue the run, but hasn't reported its start yet. */
  recoveryAccepted: boolean
  acceptedRecoveryTimer?: NodeJS.Timeout
  /** Set while a recovery attempt is scheduled or running. */
  attemptController?: AbortController
  settledNotified: boolean
  /** Tool calls, processes and approvals that may still change something. */
  readonly openWork: Set<string>
  /** Why the run is in its state. The page gets it as `reason`. */
  statusReason?: string
}

export function createAttachment(prompt: PromptRegistration): RecoveryAttachment {
  return {
    ...prompt,
    originRunId: prompt.messageId,
    runId: prompt.messageId,
    state: "running",
    attempt: 0,
    recoveryReason: "finalization_stalled",
    recoveryStarted: false,
    isReloaded: false,
    recoveryAccepted: false,
    settledNotified: false,
    openWork: new Set(),
  }
}

/** Returns what the page gets of the recovery. */
export function toEnvelope(attachment: RecoveryAttachment): AcpRunRecoveryEnvelope {
  const { sessionKey, generation, messageId, originRunId, runId, state, attempt } = attachment
  const { promptAttemptId, statusReason: reason } = attachment
  return {
    ...{ sessionKey, generation, messageId, originRunId, runId, state, attempt },
    ...(promptAttemptId !== undefined && { promptAttemptId }),
    ...(reason !== undefined && { reason }),
  }
}
