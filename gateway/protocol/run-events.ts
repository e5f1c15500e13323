import type { ImageBlock, Message, PromptBlock, TextBlock, ToolDetails } from "./messages.ts"

/**
 * The events of a run. Transcripts, WebSocket events and ACP updates all derive from this one stream, so models and
 * tools need not know who listens.
 */
export type RunEvent =
  /** Repeated for an application that has reconnected, or that would take a long silence for a stall. */
  | { type: "started"; startedAt: number; resumedFromRunId?: string }
  /**
   * `delta` is the new piece, `text` the whole text of this message so far, and `messageId` its id in the transcript.
   * With `goesOn`, the text continues the truncated one before it.
   */
  | { type: "text"; messageId: string; delta: string; text: string; goesOn?: boolean }
  | { type: "thought"; messageId: string; delta: string; text: string }
  /** The new message is based on a summary of the earlier ones. */
  | { type: "summed up"; messageId: string }
  /** The new message comes from a model without vision support, which didn't get the images. */
  | { type: "pictures missed"; messageId: string }
  /** The new message comes from a model with a small context window. */
  | { type: "little room"; messageId: string }
  /** The new message comes from a model that can't use tools. */
  | { type: "only talks"; messageId: string }
  /** A complete message, in the order of the transcript. It is on disk before any listener gets it. */
  | { type: "message"; message: Message; prompt?: PromptBlock[] }
  | ({ type: "tool started" } & ToolCall)
  /** `output` is the end of the output so far, and replaces what was sent before. */
  | ({ type: "tool output"; output: string } & ToolCall)
  | ({
      type: "tool ended"
      content: (TextBlock | ImageBlock)[]
      isError: boolean
      details: ToolDetails
    } & ToolCall)
  | ({ type: "question" } & Question)
  | { type: "question answered"; questionId: string; toolCall: ToolCall; allowed: boolean }
  /** A tool asks for approval itself. This event shows its state, and keeps the waiting run from looking stalled. */
  | ({ type: "approval"; status: ApprovalStatus } & ToolCall)
  | { type: "plan"; entries: PlanEntry[] }
  | ({ type: "ended"; endedAt: number } & RunEnd)
  /** The next three come only from the test control, and are relayed unchanged. */
  | { type: "test acp update"; update: Record<string, unknown> }
  | { type: "test acp exit"; code: number }
  | { type: "test agent event"; payload: Record<string, unknown> }

export type ToolKind = "read" | "edit" | "search" | "execute" | "fetch" | "other"

export type ToolCall = {
  toolCallId: string
  name: string
  /** Begins with "<tool>: " in every event. */
  title: string
  kind: ToolKind
  input: Record<string, unknown>
  /** Absolute paths that the call reads or changes. */
  locations: string[]
  /** As in `ToolCallBlock`. */
  asText?: boolean
}

export type Question = { questionId: string; toolCall: ToolCall; options: QuestionOption[] }

export type ApprovalStatus = "pending" | "approved" | "denied"

export type QuestionOption = {
  optionId: string
  name: string
  kind: "allow_once" | "allow_always" | "reject_once"
}

export type PlanEntry = {
  content: string
  status: "pending" | "in_progress" | "completed"
  priority: "high" | "medium" | "low"
}

export type RunEnd =
  | { outcome: "completed" }
  /**
   * The model reached its output limit. Only `acp` runs end like this: the application starts another run to continue
   * them.
   */
  | { outcome: "length" }
  | { outcome: "aborted" }
  /** With the `code` "upstream_timeout", the model's read timeout has expired, and the prompt can be sent again. */
  | { outcome: "failed"; message: string; code?: string }

/**
 * Who started a run: the user in the ACP chat (`acp`) or in the legacy chat (`chat`), a scheduled task, or a message
 * through a messenger (`channel`). Only `acp` runs can ask the user, and only their updates go to the ACP child.
 */
export type RunOrigin = "acp" | "chat" | "task" | "channel"

export type RunInfo = {
  runId: string
  sessionKey: string
  origin: RunOrigin
  /** Set if a guest wrote the prompt: the agent replies, but has no tools. */
  isGuest?: boolean
  /** Whether the response to the prompt is still pending, and can report why the run failed. */
  promptIsOpen: () => boolean
}

export type RunListener = (event: RunEvent, run: RunInfo) => void
