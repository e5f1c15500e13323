import { contextWindowOf, estimateTokens } from "../models/context-window.ts"
import type { Model } from "../models/model.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import { hasTextOrCall } from "../sessions/continued-text.ts"
import { readConversation } from "./conversation.ts"
import { isByGuest, latestTurns } from "./latest-turns.ts"
import { isPrompt } from "./unanswered-prompts.ts"

/** The share of the context window from which on it counts as full. */
const fullThreshold = 0.8
/** Tokens. If more was used and the context window is unknown, the reply probably hit its output limit. */
const maxLocalWindow = 32_768

/** Whether the last request and its reply used most of the context window. */
export function isNearlyFull(sessionKey: string, model: Model): boolean {
  const window = contextWindowOf(model)
  return window < Infinity && usedTokens(sessionKey) > window * fullThreshold
}

/** Whether a full context window truncated a reply, not the output limit, and there are older messages to compact. */
export function hasFilledWindow(sessionKey: string, model: Model, { usage }: AssistantMessage): boolean {
  const used = usage?.totalTokens ?? Infinity
  const window = contextWindowOf(model)
  const isFull = window < Infinity ? used > window * fullThreshold : used <= maxLocalWindow
  return isFull && readConversation(sessionKey).length > 1
}

/** Returns the tokens used since the last summary: the provider's count, or an estimate if it doesn't report usage. */
function usedTokens(sessionKey: string): number {
  const records = latestTurns(sessionKey)
  const isForGuest = isByGuest(records.findLast(isPrompt))
  let estimated = 0
  let hasReply = false
  for (let index = records.length - 1; index >= 0; index--) {
    const record = records[index]!
    if (record.type === "compaction") break
    if (record.type !== "message" || !record.message) continue
    const { message } = record
    const isReply = message.role === "assistant"
    // Requests for a guest leave out what the user said, so their size says nothing of the user's, and vice versa.
    const isForSamePerson = () => isByGuest(records.slice(0, index).findLast(isPrompt)) === isForGuest
    if (isReply && message.usage?.totalTokens && isForSamePerson()) {
      const { totalTokens, output } = message.usage
      // A reply that is only a thought isn't sent again.
      return totalTokens - (hasTextOrCall(message) ? 0 : output) + estimated
    }
    // A failed or aborted reply shows neither that the messages fit nor whether the provider reports usage.
    hasReply ||= isReply && !/error|aborted/.test(message.stopReason ?? "")
    if (hasReply) estimated += estimateTokens(JSON.stringify(message.content))
  }
  return estimated
}
