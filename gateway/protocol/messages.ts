/** A chat's messages, as transcripts store them. Old transcripts must stay readable, so no field can be renamed. */

export type TextBlock = { type: "text"; text: string }
export type ThinkingBlock = {
  type: "thinking"
  thinking: string
  /** Data that the provider needs back with the next request, such as a signature. */
  providerOptions?: Record<string, unknown>
}
export type ToolCallBlock = {
  type: "toolCall"
  id: string
  name: string
  arguments: Record<string, unknown>
  /** Set if the model wrote the call as part of its text. It may only be quoting somebody (prompt injection). */
  asText?: boolean
  providerOptions?: Record<string, unknown>
}

/** An image file. Transcripts contain no image data: it is read again for each request. */
export type ImageBlock = { type: "image"; path: string; mimeType: string }

/** `status` is "completed" or "failed". The page ignores the file changes of failed calls. */
export type ToolDetails = { status: string; durationMs: number; [field: string]: unknown }

export type Usage = {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  totalTokens: number
  /** Dollars. */
  cost?: { total: number }
}

export type StopReason = "stop" | "toolUse" | "length" | "error" | "aborted"

/**
 * Marks a notice: the messages that report in a chat how an image turned out that was generated in the background. They
 * are neither the user's nor a reply.
 */
export type Provenance = { kind: "inter_session"; sourceSessionKey: string; sourceTool: string }

export type UserMessage = {
  role: "user"
  id: string
  timestamp: number
  content: TextBlock[]
  /**
   * Set for prompts of the ACP chat, which puts a prompt back into the composer if its run fails before the first word.
   */
  byAcp?: true
  /** Set if a guest wrote the message through a messenger, not the user. */
  byGuest?: true
  provenance?: Provenance
}

export type AssistantMessage = {
  role: "assistant"
  id: string
  timestamp: number
  content: (TextBlock | ThinkingBlock | ToolCallBlock)[]
  provider?: string
  model?: string
  usage?: Usage
  stopReason?: StopReason
  /** Set if the user stopped the reply. Without it, an aborted reply was interrupted by the gateway's end. */
  stoppedBy?: "user"
  errorMessage?: string
  /** Set for the first reply that is based on a summary of the messages above it. */
  afterSummary?: true
  /** Set if the images were left out of the request, since the model has no vision support. */
  missedPictures?: true
  /**
   * Set if the chat says that Ollama gives the model only a small context window. It says so once for each model, until
   * the gateway restarts.
   */
  littleRoom?: true
  /** Set for a model's first reply in a chat if it can't use tools. */
  onlyTalks?: true
  provenance?: Provenance
}

export type ToolResultMessage = {
  role: "toolResult"
  id: string
  timestamp: number
  toolCallId: string
  toolName: string
  content: (TextBlock | ImageBlock)[]
  isError: boolean
  details?: ToolDetails
}

export type Message = UserMessage | AssistantMessage | ToolResultMessage

/** Returns the texts in the content of a message, each on a line of its own. */
export const textIn = (content: (Message["content"][number] | ImageBlock)[]): string =>
  content.flatMap(block => (block.type === "text" ? [block.text] : [])).join("\n")

/** A part of a prompt in ACP's format, without image data. For prompts of the Legacy chat, the gateway creates it. */
export type PromptBlock = {
  type: "text" | "image" | "resource_link"
  text?: string
  mimeType?: string
  uri?: string
  name?: string
  title?: string
  _meta?: Record<string, unknown>
}
