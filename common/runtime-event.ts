interface Common<Type extends string> {
  type: Type
  runId: string
  sessionKey?: string
  /** The run that this one has resumed. */
  resumedFromRunId?: string
  seq?: number
  ts?: number
}

export interface RunStartedEvent extends Common<"run.started"> {
  startedAt?: number
}

export interface RunEndedEvent extends Common<"run.ended"> {
  status: "completed" | "error" | "aborted"
  endedAt?: number
  error?: string
  livenessState?: string
  replayInvalid?: boolean
  stopReason?: string
  recoveryReason?: string
  canContinue?: boolean
  partialOutput?: string
  /** What started the run. Undefined if the gateway is an older one. */
  origin?: RunOrigin
}

/**
 * What started a run: the user in the chat (`acp`) or in the legacy chat (`chat`), a scheduled task, or a message from
 * a messenger.
 */
export type RunOrigin = "acp" | "chat" | "task" | "channel"

export interface RunCompletedEvent extends Common<"run.completed"> {
  eventId: string
  evidence: { kind: string; value: string }[]
}

export interface RunBlockedEvent extends Common<"run.blocked"> {
  eventId: string
  reason: string
  requiredInput?: string
}

export interface RunCancelledEvent extends Common<"run.cancelled"> {
  eventId: string
  reason: string
}

export interface RunContinuationRequestedEvent extends Common<"run.continuation_requested"> {
  reason: string
  round: number
}

export interface RunVerificationStartedEvent extends Common<"run.verification_started"> {
  rules: string[]
}

export interface RunVerificationCompletedEvent extends Common<"run.verification_completed"> {
  passed: boolean
  failures: string[]
}

export interface AssistantDeltaEvent extends Common<"assistant.delta"> {
  text?: string
  delta?: string
  phase?: string
  /** Set if `text` replaces what was streamed so far. */
  replace?: boolean
  mediaUrls?: string[]
}

export interface ThinkingDeltaEvent extends Common<"thinking.delta"> {
  text?: string
  delta?: string
}

interface ToolCommon<Type extends string> extends Common<Type> {
  toolCallId: string
  name: string
}

export interface ToolStartedEvent extends ToolCommon<"tool.started"> {
  args?: unknown
}

export interface ToolUpdatedEvent extends ToolCommon<"tool.updated"> {
  partialResult?: unknown
  /** This and the following fields describe a background process that the tool has started. */
  processSessionId?: string
  outputCursor?: number
  outputFingerprint?: string
  effectiveProgress?: boolean
  lastEffectiveProgressAt?: number
  running?: boolean
}

export interface ToolCompletedEvent extends ToolCommon<"tool.completed"> {
  result?: unknown
  meta?: unknown
  isError?: boolean
}

export interface CommandOutputEvent extends Common<"command.output"> {
  itemId?: string
  toolCallId?: string
  name?: string
  title?: string
  output?: string
  status?: string
  phase?: string
  exitCode?: number
  durationMs?: number
  cwd?: string
}

export interface PatchCompletedEvent extends Common<"patch.completed"> {
  itemId?: string
  toolCallId?: string
  name?: string
  title?: string
  summary?: string
  added?: number
  modified?: number
  deleted?: number
}

export interface ApprovalUpdatedEvent extends Common<"approval.updated"> {
  itemId?: string
  toolCallId?: string
  title?: string
  kind?: string
  phase?: string
  status?: string
  message?: string
  /** Set if the application answered the question automatically: whether that succeeded. */
  resolution?: "auto-allowed" | "auto-allow-failed"
}

/** An event in an agent's run, converted from the gateway's events. */
export type RuntimeEvent =
  | RunStartedEvent
  | RunEndedEvent
  | RunCompletedEvent
  | RunBlockedEvent
  | RunCancelledEvent
  | RunContinuationRequestedEvent
  | RunVerificationStartedEvent
  | RunVerificationCompletedEvent
  | AssistantDeltaEvent
  | ThinkingDeltaEvent
  | ToolStartedEvent
  | ToolUpdatedEvent
  | ToolCompletedEvent
  | CommandOutputEvent
  | PatchCompletedEvent
  | ApprovalUpdatedEvent
