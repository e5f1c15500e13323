import type { Model } from "../models/model.ts"
import { tokensIn, windowOf } from "../models/window.ts"
import type { AssistantMessage } from "../protocol/messages.ts"
import { says } from "../sessions/cut-text.ts"
import { readConversation } from "./conversation.ts"
import { isByGuest, latestTurns } from "./latest-turns.ts"
import { isPrompt } from "./unanswered.ts"

const fullFrom = 0.8
/** Tokens. Where the window is not known and more was used, it is rather the limit of one reply that was reached. */
const largestLocal = 32_768

/** Whether the last request and its answer already used most of what the model can take. */
export function isNearlyFull(sessionKey: string, model: Model): boolean {
  const window = windowOf(model)
  return window < Infinity && usedTokens(sessionKey) > window * fullFrom
}

/** Whether a reply that reached its limit had no more room in the window, and older messages can make some. */
export function hasFilledWindow(sessionKey: string, model: Model, { usage }: AssistantMessage): boolean {
  const used = usage?.totalTokens ?? Infinity
  const window = windowOf(model)
  const isFull = window < Infinity ? used > window * fullFrom : used <= largestLocal
  return isFull && readConversation(sessionKey).length > 1
}

/** Since the last summary: as the provider counted them, and estimated from the length where it does not. */
function usedTokens(sessionKey: string): number {
  const records = latestTurns(sessionKey)
  const isForGuest = isByGuest(records.findLast(isPrompt))
  let estimated = 0
  let isAnswered = false
  for (let index = records.length - 1; index >= 0; index--) {
    const record = records[index]!
    if (record.type === "compaction") break
    if (record.type !== "message" || !record.message) continue
    const { message } = record
    const isReply = message.role === "assistant"
    // A guest's request held nothing of what the user said here, and the other way round.
    const isSameReader = () => isByGuest(records.slice(0, index).findLast(isPrompt)) === isForGuest
    if (isReply && message.usage?.totalTokens && isSameReader()) {
      const { totalTokens, output } = message.usage
      // A thought without an answer is not sent again.
      return totalTokens - (says(message) ? 0 : output) + estimated
    }
    // One that failed or was cut tells nothing of how much the model takes, and nothing of whether it counts.
    isAnswered ||= isReply && !/error|aborted/.test(message.stopReason ?? "")
    if (isAnswered) estimated += tokensIn(JSON.stringify(message.content))
  }
  return estimated
}
