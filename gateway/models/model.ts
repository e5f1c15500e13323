import type {
  AssistantMessage,
  ImageBlock,
  TextBlock,
  ToolResultMessage,
  Usage,
  UserMessage,
} from "../protocol/messages.ts"
import type { RunEvent } from "../protocol/run-events.ts"

/** Anything that answers requests: a provider's model, the offline agent, or a scripted reply. */
export type Model = {
  provider: string
  /** The provider's display name. */
  name?: string
  id: string
  /** Tokens. Undefined if unknown. */
  contextWindow?: number
  /** Streams the reply to one request. Throws `ModelError` for what the user should read. */
  reply(request: ModelRequest, signal: AbortSignal): AsyncIterable<ModelPart>
}

/** Returns "provider/model", as the settings name a model. */
export const referenceTo = ({ provider, id }: { provider: string; id: string }) => `${provider}/${id}`

export type ModelRequest = {
  instructions: string
  /** Each tool call in here has its result. */
  messages: RequestMessage[]
  tools: ToolDeclaration[]
  /** Allows an empty reply: after a tool's result or an interrupted reply, there may be nothing to add. */
  allowsEmptyReply?: boolean
}

/** Unlike in the transcript, a user message contains its images. */
export type RequestMessage =
  | AssistantMessage
  | ToolResultMessage
  | (Omit<UserMessage, "content"> & { content: (TextBlock | ImageBlock)[] })

export type ToolDeclaration = { name: string; description: string; inputSchema: Record<string, unknown> }

export type ModelPart =
  | { type: "text"; delta: string }
  | { type: "thought"; delta: string }
  | { type: "thought ended"; providerOptions?: Record<string, unknown> }
  /** `parseError` says why the arguments couldn't be parsed. The model gets it as the result. */
  | {
      type: "tool call"
      name: string
      arguments: Record<string, unknown>
      parseError?: string
      /** As in `ToolCallBlock`. */
      asText?: boolean
      providerOptions?: Record<string, unknown>
    }
  /** The reply is based on a request without its images. */
  | { type: "pictures missed" }
  | { type: "finished"; stopReason: AssistantMessage["stopReason"]; usage?: Usage }
  /** Passed on to the listeners unchanged. */
  | { type: "event"; event: RunEvent }

export type ModelErrorKind =
  /** The read timeout has expired. */
  | "silent"
  /** The API key or the sign-in was rejected. */
  | "refused"
  /** A rate limit, or an overloaded server. */
  | "busy"
  /** The server failed, which may be transient or not. */
  | "faulty"
  /** No connection was possible. */
  | "unreachable"
  /** The reply broke off. */
  | "cut"
  /** The model stopped before it was done. A retry mostly helps. */
  | "unfinished"
  /** The request exceeds the context window. */
  | "context"
  | "no tools"
  | "other"

export class ModelError extends Error {
  kind: ModelErrorKind
  /** An error code for the application. */
  code?: string
  /** Milliseconds that the provider asked to wait. */
  retryAfterMs?: number
  /** The provider's full response to a request that it rejected. */
  refusal?: string
  /** Set if the server has responded before, so its address is right. */
  hasResponded?: boolean

  constructor(kind: ModelErrorKind, message: string, details: { code?: string; retryAfterMs?: number } = {}) {
    super(message)
    this.kind = kind
    this.code = details.code
    this.retryAfterMs = details.retryAfterMs
  }
}
