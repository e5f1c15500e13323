import { APICallError } from "@ai-sdk/provider"

/** What a model wants otherwise than most, by the words with which it refuses the usual. */
const refusals = {
  /** All its thoughts, also those of earlier turns, and something in the place of those that it did not have. */
  allThoughts: /(reasoning_content|\.thinking)\b.{0,60}(passed back|is missing)/i,
  noThoughts:
    /reasoning_content\b.{0,80}(unsupported|not (supported|permitted)|unexpected)|not permitted.*reasoning_content/is,
  /** A word of its own between a tool's result and what the user says next. */
  answerToTools: /role '?user'? after role '?tool/i,
  /** Behind OpenRouter, Google's models want a seal with their calls, which the package loses. */
  sealedCalls: /reasoning details to be preserved|missing an? .?thought_signature/i,
  /** OpenAI's newer models know the limit of a reply by another name. */
  noLimit: /max_completion_tokens/i,
}

export type Habit = keyof typeof refusals
type Named = { provider: string; id: string }

/** Forgotten with the end of this program. */
const learned = new Map<string, Set<Habit>>()

export function habitsOf({ provider, id }: Named): Set<Habit> {
  const name = `${provider}/${id}`
  if (!learned.has(name)) learned.set(name, new Set())
  return learned.get(name)!
}

/** Whether a refusal told something new, so that the same request can succeed now. */
export function learnFrom(error: unknown, model: Named): boolean {
  if (!APICallError.isInstance(error)) return false
  const text = `${error.message} ${error.responseBody ?? ""}`
  const habits = habitsOf(model)
  const fresh = (Object.keys(refusals) as Habit[]).filter(one => !habits.has(one) && refusals[one].test(text))
  for (const one of fresh) habits.add(one)
  return fresh.length > 0
}
