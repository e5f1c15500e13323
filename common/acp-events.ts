import type { RequestPermissionRequest, SessionNotification } from "@agentclientprotocol/sdk"

/** In all three, `generation` numbers the load of the session: the page drops what belongs to an older one. */

export interface AcpSessionUpdateEnvelope {
  sessionKey: string
  generation: number
  /** The update replays what was said before the session was loaded. */
  historical?: true
  /** As the agent sent it, with the session key in place of its session id. */
  notification: SessionNotification
}

export interface AcpPermissionRequestEnvelope {
  sessionKey: string
  generation: number
  requestId: string
  /** As the agent sent it, with the session key in place of its session id. */
  request: RequestPermissionRequest
}

export type AcpRunRecoveryState = "running" | "recovering" | "blocked" | "terminal"

/** How a prompt's run fares after the connection to its agent broke. */
export interface AcpRunRecoveryEnvelope {
  sessionKey: string
  generation: number
  messageId: string
  originRunId: string
  /** The run now followed: the first one or the one that carries it on. */
  runId: string
  state: AcpRunRecoveryState
  attempt: number
  promptAttemptId?: string
  reason?: string
}
