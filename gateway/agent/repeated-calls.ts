import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"

const noticed = 5
const tooMany = 30
/** A call that took longer waits for something, and may well be made again. */
const longestWork = 10_000

type Exchange = { call: ToolCallBlock; result: ToolResultMessage }

/**
 * Watches for a model that makes the same call, or the same few at once, again and again, with the same result. Gets
 * all calls of a step; answers what to tell the model, and throws when it doesn't listen.
 */
export function watchRepeats() {
  let last = ""
  let count = 0
  return (step: Exchange[]): string | undefined => {
    const calls = step.filter(({ result }) => (result.details?.durationMs ?? 0) <= longestWork)
    if (!calls.length) return undefined
    const different = new Set(
      calls.map(({ call, result }) => JSON.stringify([call.name, call.arguments, result.content])),
    )
    const exchange = [...different].join()
    count = (exchange === last ? count : 0) + Math.floor(calls.length / different.size)
    last = exchange
    if (count >= tooMany) {
      throw new Error(
        `The model made the same call ${count} times in a row, each time with the same result, and was stopped. Tell it what to do differently.`,
      )
    }
    if (count < noticed) return undefined
    return `You have made the same call ${count} times in a row, and its result was the same each time. Making it again changes nothing: do something else, or say what keeps you from going on. To wait for something, use one call that waits longer.`
  }
}
