import type {
  AssistantMessage,
  ImageBlock,
  TextBlock,
  ToolResultMessage,
  Usage,
  UserMessage,
} from "../protocol/messages.ts"
import type { RunEvent } from "../protocol/run-events.ts"

/** One thing that answers: a provider's model, the offline agent, or a scripted turn. */
export type Model = {
  provider: string
  /** What the user calls the provider. */
  name?: string
  id: string
  /** Tokens that fit into one request, when known. */
  contextWindow?: number
  /** Answers one step. Throws `ModelError` for what the user should read. */
  reply(request: ModelRequest, signal: AbortSignal): AsyncIterable<ModelPart>
}

export type ModelRequest = {
  instructions: string
  /** Every tool call in here has its result. */
  messages: RequestMessage[]
  tools: ToolDeclaration[]
  /** Behind a tool's result or a half reply it is fair to have nothing to add. */
  mayStaySilent?: boolean
}

/** In a request the pictures of a prompt stand beside its text. */
export type RequestMessage =
  | AssistantMessage
  | ToolResultMessage
  | (Omit<UserMessage, "content"> & { content: (TextBlock | ImageBlock)[] })

export type ToolDeclaration = { name: string; description: string; inputSchema: Record<string, unknown> }

export type ModelPart =
  | { type: "text"; delta: string }
  | { type: "thought"; delta: string }
  /** Closes the thought before it. */
  | { type: "thought ended"; providerOptions?: Record<string, unknown> }
  /** `invalid` says why the arguments could not be read; the call is then answered with that. */
  | {
      type: "tool call"
      name: string
      arguments: Record<string, unknown>
      invalid?: string
      /** As in `ToolCallBlock`. */
      asText?: boolean
      providerOptions?: Record<string, unknown>
    }
  /** The reply that begins goes by a request without its pictures. */
  | { type: "pictures missed" }
  | { type: "finished"; stopReason: AssistantMessage["stopReason"]; usage?: Usage }
  /** Passed on to the listeners as it is. */
  | { type: "event"; event: RunEvent }

export type ModelErrorKind =
  | "silent"
  | "refused"
  | "busy"
  /** It failed by itself, which may pass or not. */
  | "faulty"
  /** No answer came at all. */
  | "unreachable"
  /** The answer broke off. */
  | "cut"
  /** The model ended without being done. Asked again, it mostly does better. */
  | "unfinished"
  | "context"
  | "no tools"
  | "other"

export class ModelError extends Error {
  kind: ModelErrorKind
  /** Sent to the application beside the text. */
  code?: string
  /** Milliseconds that the provider asked to wait. */
  retryAfter?: number
  /** All that the provider said when it refused the request. */
  refusal?: string
  /** Its server has answered before, so the address is right. */
  hasAnswered?: boolean

  constructor(kind: ModelErrorKind, message: string, details: { code?: string; retryAfter?: number } = {}) {
    super(message)
    this.kind = kind
    this.code = details.code
    this.retryAfter = details.retryAfter
  }
}
