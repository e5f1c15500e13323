import { hash } from "node:crypto"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"

const warnAtCount = 5
const stopAtCount = 30
/** Milliseconds. A longer call waits for something, and may well be repeated. */
const maxWorkMs = 10_000

type Exchange = { call: ToolCallBlock; result: ToolResultMessage }

/**
 * Detects a model that is stuck in a loop: the same calls, one or several in turn, with the same results. The returned
 * function takes all calls of a step and returns a warning for the model, or throws if the model has ignored it.
 */
export function newLoopDetector() {
  const seenExchanges = new Set<string>()
  /** How often each call was made since the last new result. Errors don't count as new. */
  const callCounts = new Map<string, number>()
  return (step: Exchange[]): string | undefined => {
    const calls = step.filter(({ result }) => (result.details?.durationMs ?? 0) <= maxWorkMs)
    if (!calls.length) return undefined
    const exchanges = calls.map(({ call, result }) => ({
      key: hash("sha1", JSON.stringify([call.name, call.arguments, result.content])),
      isError: result.isError,
    }))
    if (exchanges.some(({ key, isError }) => !isError && !seenExchanges.has(key))) callCounts.clear()
    for (const { key } of exchanges) {
      seenExchanges.add(key)
      callCounts.set(key, (callCounts.get(key) ?? 0) + 1)
    }
    const count = Math.max(...exchanges.map(({ key }) => callCounts.get(key)!))
    if (count >= stopAtCount) {
      throw new Error(
        `The model made the same call ${count} times in a row, each time with the same result, and was stopped. Tell it what to do differently.`,
      )
    }
    if (count < warnAtCount) return undefined
    return `You have made the same call ${count} times, and its result was the same each time. Making it again changes nothing: do something else, or say what keeps you from going on. To wait for something, use one call that waits longer.`
  }
}
