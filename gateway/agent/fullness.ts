import type { Model } from "../models/model.ts"
import { tokensIn, windowOf } from "../models/window.ts"
import { readRecords } from "../sessions/transcript.ts"

const fullFrom = 0.8

/** Whether the last request and its answer already used most of what the model can take. */
export function isNearlyFull(sessionKey: string, model: Model): boolean {
  const window = windowOf(model)
  return window < Infinity && usedTokens(sessionKey) > window * fullFrom
}

/** Since the last summary: as the provider counted them, and estimated from the length where it does not. */
function usedTokens(sessionKey: string): number {
  const records = readRecords(sessionKey)
  let estimated = 0
  let isAnswered = false
  for (let index = records.length - 1; index >= 0; index--) {
    const record = records[index]!
    if (record.type === "compaction") break
    if (record.type !== "message" || !record.message) continue
    const { message } = record
    const isReply = message.role === "assistant"
    if (isReply && message.usage?.totalTokens) return message.usage.totalTokens + estimated
    // One that failed or was cut tells nothing of how much the model takes, and nothing of whether it counts.
    isAnswered ||= isReply && !/error|aborted/.test(message.stopReason ?? "")
    if (isAnswered) estimated += tokensIn(JSON.stringify(message.content))
  }
  return estimated
}
