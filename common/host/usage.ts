/** The token usage of one model call, as recorded in a chat's transcript. */
export interface TokenUsageEntry {
  /** As stored: usually an ISO time. */
  timestamp: string | number
  sessionId: string
  agentId: string
  model?: string
  provider?: string
  /** The text of the reply, or of the result if a tool has called the model. */
  content?: string
  usageStatus: "available" | "missing" | "error"
  inputTokens: number
  outputTokens: number
  cacheReadTokens: number
  cacheWriteTokens: number
  totalTokens: number
  costUsd?: number
}

export interface UsageActions {
  /** Returns the newest entries first. Without a limit, reads all transcripts. */
  recentTokenHistory(payload: { limit?: number }): TokenUsageEntry[]
}
