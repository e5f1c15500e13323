import { refusedByAnthropic } from "./anthropic.ts"
import { refusedCompletions } from "./completions.ts"
import { refusedByGoogle } from "./google.ts"
import { refusedResponses } from "./responses.ts"

/*
 * What the real services refuse of a conversation, in their words, as far as it has been met or is told in their
 * documentation. A service with rules of its own is named by the beginning of the address: "/deepseek/…".
 */

const rules = [
  [/\/chat\/completions/, refusedCompletions],
  [/\/messages/, refusedByAnthropic],
  [/\/responses/, refusedResponses],
  [/GenerateContent/i, refusedByGoogle],
] as const

/** Half an emoji, written as in JSON. */
const halfCharacter = /(?<!\\)(\\\\)*(\\ud[89ab]..(?!\\ud[c-f])|(?<!\\ud[89ab]..)\\ud[c-f]..)/i

/** Why a request is refused, or nothing. */
export function refusalOf(url: string, text: string): string | undefined {
  if (halfCharacter.test(text)) return "The request body is not valid JSON: no low surrogate in string"
  const [, refused] = rules.find(([address]) => address.test(url)) ?? []
  return refused?.(JSON.parse(text), url).next().value ?? undefined
}
