/** What one call of a model used, as the gateway wrote it into the chat's transcript. */
export interface TokenUsageEntry {
  /** As stored, usually an ISO time. */
  timestamp: string | number
  sessionId: string
  agentId: string
  model?: string
  provider?: string
  /** The text of the reply or of the tool's result. */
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
  /** The newest first. Without a limit it reads every transcript. */
  recentTokenHistory(payload: { limit?: number }): TokenUsageEntry[]
}
