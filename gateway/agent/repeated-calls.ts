import { hash } from "node:crypto"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"

const noticed = 5
const tooMany = 30
/** A call that took longer waits for something, and may well be made again. */
const longestWork = 10_000

type Exchange = { call: ToolCallBlock; result: ToolResultMessage }

/**
 * Watches for a model that makes the same calls again and again, with the same results, one or several in turn. Gets
 * all calls of a step; answers what to tell the model, and throws when it doesn't listen.
 */
export function watchRepeats() {
  const known = new Set<string>()
  /** How often each call was made since the last one that brought anything new. A failure doesn't. */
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
