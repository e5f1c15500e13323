import type { AcpRunRecoveryEnvelope, AcpRunRecoveryState } from "../../../common/acp-events.ts"

export interface PromptRegistration {
  sessionKey: string
  generation: number
  messageId: string
  promptAttemptId?: string
  workspaceRoot: string
  cwd: string
}

/** The latest prompt of a session, and the state of its run, to which the application is attached. */
export interface RecoveryAttachment extends PromptRegistration {
  /** The id of the prompt's first run. The gateway uses the message id for it. */
  readonly originRunId: string
  runId: string
  state: AcpRunRecoveryState
  /** The number of attempts since the run was last lost or truncated. */
  attempt: number
  recoveryReason: "finalization_stalled" | "length_truncated"
  /** Whether the run was lost or truncated at least once. */
  recoveryStarted: boolean
  /** Whether the session has been loaded again since the run was last lost or truncated. */
  isReloaded: boolean
  /** Set while the gateway has agreed to continue the run, but hasn't reported its start yet. */
  recoveryAccepted: boolean
  acceptedRecoveryTimer?: NodeJS.Timeout
  /** Set while a recovery attempt is scheduled or running. */
  reconciliation?: AbortController
  settledNotified: boolean
  /** Tool calls, processes and approvals that may still change something. */
  readonly openWork: Set<string>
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
