export type TextBlock = { type: "text"; text: string }
export type ThinkingBlock = {
  type: "thinking"
  thinking: string
  /** What the provider wants to see again with the next request, for instance a signature. */
  providerOptions?: Record<string, unknown>
}
export type ToolCallBlock = {
  type: "toolCall"
  id: string
  name: string
  arguments: Record<string, unknown>
  /** The model wrote it as a part of its words, and may only be quoting somebody. */
  asText?: boolean
  providerOptions?: Record<string, unknown>
}

/** A picture, by its file: a transcript holds no bytes, they are read again for each request. */
export type ImageBlock = { type: "image"; path: string; mimeType: string }

/** `status` "completed" stands for a successful call and nothing else: file changes are counted by it. */
export type ToolDetails = { status: string; durationMs: number; [field: string]: unknown }

export type Usage = {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  totalTokens: number
  cost?: { total: number }
}

export type StopReason = "stop" | "toolUse" | "length" | "error" | "aborted"

/** What a finished task tells in a chat: neither the user's words nor an answer to them. */
export type Provenance = { kind: "inter_session"; sourceSessionKey: string; sourceTool: string }

export type UserMessage = {
  role: "user"
  id: string
  timestamp: number
  content: TextBlock[]
  /** Sent in the ACP chat, which gives a prompt back to the input when its run fails at once. */
  byAcp?: true
  /** Somebody wrote it who isn't the user: a guest of a messenger. */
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
  /** Of an aborted one. Without it the program ended in mid-reply. */
  stoppedBy?: "user"
  errorMessage?: string
  /** The first one that goes by a summary of what stands above it. */
  afterSummary?: true
  /** Its model was not sent the pictures: it takes none. */
  missedPictures?: true
  /** Its model can take so little that this is worth a word. */
  littleRoom?: true
  /** Its model can't use tools: the first such one in a chat. */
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

/** One block of an ACP prompt, as the application sent it. */
export type PromptBlock = {
  type: "text" | "image" | "resource_link"
  text?: string
  data?: string
  mimeType?: string
  uri?: string
  name?: string
  title?: string
  _meta?: Record<string, unknown>
}
