import type { ImageBlock, Message, PromptBlock, TextBlock, ToolDetails } from "./messages.ts"

/**
 * What a run tells while it works. One stream for everybody: the transcript, the WebSocket events and the
 * updates of an ACP session are made from it. Neither models nor tools know who listens.
 */
export type RunEvent =
  /** Sent again when the run is recovered while it is still going. */
  | { type: "started"; startedAt: number; resumedFromRunId?: string }
  /**
   * `delta` is the new piece, `text` the whole text of this message so far; `messageId` is that of the transcript. One
   * that `goesOn` does so with the text before it, which was cut.
   */
  | { type: "text"; messageId: string; delta: string; text: string; goesOn?: boolean }
  | { type: "thought"; messageId: string; delta: string; text: string }
  /** The message that begins goes by a summary of the earlier ones. */
  | { type: "summed up"; messageId: string }
  /** The message that begins comes from a model that takes no pictures. */
  | { type: "pictures missed"; messageId: string }
  /** The message that begins comes from a model that can take only little. */
  | { type: "little room"; messageId: string }
  /** The message that begins comes from a model that can't use tools. */
  | { type: "only talks"; messageId: string }
  /** A finished message, in the order of the transcript. It is on disk when later listeners hear of it. */
  | { type: "message"; message: Message; prompt?: PromptBlock[] }
  | ({ type: "tool started" } & ToolCall)
  /** `output` is the end of what the tool printed so far, and replaces what was sent before. */
  | ({ type: "tool output"; output: string } & ToolCall)
  | ({
      type: "tool ended"
      content: (TextBlock | ImageBlock)[]
      isError: boolean
      details: ToolDetails
    } & ToolCall)
  | ({ type: "question" } & Question)
  | { type: "question answered"; questionId: string; toolCall: ToolCall; allowed: boolean }
  /** A tool asks for its approval on its own way; this is only told, so that its wait is no silence. */
  | ({ type: "approval"; status: ApprovalStatus } & ToolCall)
  | { type: "plan"; entries: PlanEntry[] }
  | ({ type: "ended"; endedAt: number } & RunEnd)
  /** Only from the test control: passed on as they are. */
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
  /** The model reached its output limit. Only `acp` runs end so: the application has another one go on with them. */
  | { outcome: "length" }
  | { outcome: "aborted" }
  /** `code` "upstream_timeout": the model was silent for too long, the prompt can be sent again. */
  | { outcome: "failed"; message: string; code?: string }

/**
 * Who started a run: the user in the application's chat (`acp`, or `chat` on the older way), a scheduled task, or a
 * message from outside. Only `acp` runs can ask the user, and only their updates go to the ACP child.
 */
export type RunOrigin = "acp" | "chat" | "task" | "channel"

export type RunInfo = {
  runId: string
  sessionKey: string
  origin: RunOrigin
  /** Somebody from outside whom the owner has not named: the agent takes their words and nothing else. */
  isGuest?: boolean
  /** Whether the answer of its prompt can still tell why the run failed. */
  promptIsOpen: () => boolean
}

export type RunListener = (event: RunEvent, run: RunInfo) => void
