export interface UsageActions {
  recentTokenHistory(payload: { limit?: number }): unknown
}
