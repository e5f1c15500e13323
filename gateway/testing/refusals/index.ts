import { refusedByAnthropic } from "./anthropic.ts"
import { refusedCompletions } from "./completions.ts"
import { refusedByGoogle } from "./google.ts"
import { refusedResponses } from "./responses.ts"

/*
 * What the real services reject in a conversation, with their own error messages, as far as we have met it or their
 * documentation says so. A service with rules of its own is named by the beginning of the path: "/deepseek/…".
 */

const rules = [
  [/\/chat\/completions/, refusedCompletions],
  [/\/messages/, refusedByAnthropic],
  [/\/responses/, refusedResponses],
  [/GenerateContent/i, refusedByGoogle],
] as const

/**
 * Half an emoji (a lone surrogate), escaped as in JSON: finds `\ud83d`, but neither the whole `\ud83d\ude00` nor
 * `\\ud83d`, which is plain text.
 */
const halfCharacter = /(?<!\\)(\\\\)*(\\ud[89ab]..(?!\\ud[c-f])|(?<!\\ud[89ab]..)\\ud[c-f]..)/i

/** Returns the error message with which the service would reject a request, or undefined. */
export function refusalOf(url: string, text: string): string | undefined {
  if (halfCharacter.test(text)) return "The request body is not valid JSON: no low surrogate in string"
  const [, refused] = rules.find(([address]) => address.test(url)) ?? []
  return refused?.(JSON.parse(text), url).next().value ?? undefined
}
