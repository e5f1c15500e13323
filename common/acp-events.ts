import type { RequestPermissionRequest, SessionNotification } from "@agentclientprotocol/sdk"

/** In all three envelopes, `generation` numbers the load of the session: the page ignores events of an older load. */

export interface AcpSessionUpdateEnvelope {
  sessionKey: string
  generation: number
  /** Set if the update replays what was said before the session was loaded. */
  historical?: true
  /** The agent's notification, but its `sessionId` is the session key. */
  notification: SessionNotification
}

export interface AcpPermissionRequestEnvelope {
  sessionKey: string
  generation: number
  requestId: string
  /** A question of the agent, or the gateway's about a change to a skill. Its `sessionId` is the session key. */
  request: RequestPermissionRequest
}

export type AcpRunRecoveryState = "running" | "recovering" | "blocked" | "terminal"

/**
 * Reports how a prompt's run is recovered, after its connection was lost or the output limit truncated its reply. Also
 * sent when a run that needed no recovery ends or is blocked.
 */
export interface AcpRunRecoveryEnvelope {
  sessionKey: string
  generation: number
  messageId: string
  originRunId: string
  /** The run that is followed now: the prompt's first one, or one that has resumed it. */
  runId: string
  state: AcpRunRecoveryState
  attempt: number
  promptAttemptId?: string
  reason?: string
}
