import { hash } from "node:crypto"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"

const noticed = 5
const tooMany = 30
/** Milliseconds. A longer call waits for something, and may well be repeated. */
const longestWork = 10_000

type Exchange = { call: ToolCallBlock; result: ToolResultMessage }

/**
 * Detects a model that is stuck in a loop: the same calls, one or several in turn, with the same results. The returned
 * function takes all calls of a step and returns a warning for the model, or throws if the model has ignored it.
 */
export function watchRepeats() {
  const known = new Set<string>()
  /** How often each call was made since the last new result. Errors don't count as new. */
  const made = new Map<string, number>()
  return (step: Exchange[]): string | undefined => {
    const calls = step.filter(({ result }) => (result.details?.durationMs ?? 0) <= longestWork)
    if (!calls.length) return undefined
    const exchanges = calls.map(({ call, result }) => ({
      key: hash("sha1", JSON.stringify([call.name, call.arguments, result.content])),
      isError: result.isError,
    }))
    if (exchanges.some(({ key, isError }) => !isError && !known.has(key))) made.clear()
    for (const { key } of exchanges) {
      known.add(key)
      made.set(key, (made.get(key) ?? 0) + 1)
    }
    const count = Math.max(...exchanges.map(({ key }) => made.get(key)!))
    if (count >= tooMany) {
      throw new Error(
        `The model made the same call ${count} times in a row, each time with the same result, and was stopped. Tell it what to do differently.`,
      )
    }
    if (count < noticed) return undefined
    return `You have made the same call ${count} times, and its result was the same each time. Making it again changes nothing: do something else, or say what keeps you from going on. To wait for something, use one call that waits longer.`
  }
}
