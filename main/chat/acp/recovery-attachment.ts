import type { AcpRunRecoveryEnvelope, AcpRunRecoveryState } from "../../../common/acp-events.ts"

export interface PromptRegistration {
  sessionKey: string
  generation: number
  messageId: string
  promptAttemptId?: string
  workspaceRoot: string
  cwd: string
}

/** The latest prompt of a session and how its run fares. */
export interface RecoveryAttachment extends PromptRegistration {
  /** The gateway names a prompt's first run after its message. */
  readonly originRunId: string
  runId: string
  state: AcpRunRecoveryState
  /** Tries in the current episode. */
  attempt: number
  recoveryReason: "finalization_stalled" | "length_truncated"
  /** The run was lost or cut off at least once. */
  recoveryStarted: boolean
  /** Its session was attached again after the last loss. */
  isFollowedAgain: boolean
  /** The gateway will carry the run on; its start is waited for. */
  recoveryAccepted: boolean
  acceptedRecoveryTimer?: NodeJS.Timeout
  /** The try that is planned or under way. */
  reconciliation?: AbortController
  settledNotified: boolean
  /** Tool calls, processes and questions that may still change something. */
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
    isFollowedAgain: false,
    recoveryAccepted: false,
    settledNotified: false,
    openWork: new Set(),
  }
}

export function toEnvelope(attachment: RecoveryAttachment): AcpRunRecoveryEnvelope {
  const { sessionKey, generation, messageId, originRunId, runId, state, attempt } = attachment
  const { promptAttemptId, statusReason: reason } = attachment
  return {
    ...{ sessionKey, generation, messageId, originRunId, runId, state, attempt },
    ...(promptAttemptId !== undefined && { promptAttemptId }),
    ...(reason !== undefined && { reason }),
  }
}
