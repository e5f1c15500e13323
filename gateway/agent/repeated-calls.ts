import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"

const noticed = 5
const tooMany = 30
/** A call that took longer waits for something, and may well be made again. */
const longestWork = 10_000

/**
 * Watches for a model that makes the same call again and again, with the same result. Answers what to tell it, and
 * throws when it doesn't listen.
 */
export function watchRepeats() {
  let last = ""
  let count = 0
  return (call: ToolCallBlock, result: ToolResultMessage): string | undefined => {
    if ((result.details?.durationMs ?? 0) > longestWork) return undefined
    const exchange = JSON.stringify([call.name, call.arguments, result.content])
    count = exchange === last ? count + 1 : 1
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
