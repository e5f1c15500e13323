import { ModelError, type ModelPart } from "./model.ts"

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
  /**
   * OpenAI's newer models know the limit of a reply by another name. Claude's older ones take less than the usual. And
   * where an account has little for each minute, the limit counts as if all of it were used: then not even "Hi" fits.
   */
  noLimit: /max_completion_tokens|max_tokens: \d+ > \d+|request too large.{0,300}requested/is,
  /** Older servers, and proxies that let through only what they know, refuse to be asked for the count of tokens. */
  noUsage: /stream_options/i,
}

export type Habit = keyof typeof refusals
export type Habits = ReadonlySet<Habit>

/** By the model's name. Forgotten with the end of this program. */
const learned = new Map<string, Habits>()

/** Asks again each time that a refusal tells something new of what the model wants. */
export async function* withHabits(
  model: { provider: string; id: string },
  ask: (habits: Habits) => AsyncIterable<ModelPart>,
): AsyncGenerator<ModelPart> {
  const name = `${model.provider}/${model.id}`
  const known = learned.get(name) ?? new Set()
  try {
    yield* ask(known)
  } catch (error) {
    const refusal = error instanceof ModelError && error.refusal
    const isNew = (habit: Habit) => refusal && !known.has(habit) && refusals[habit].test(refusal)
    const told = (Object.keys(refusals) as Habit[]).filter(isNew)
    if (!told.length) throw error
    // Another chat may have learned meanwhile.
    learned.set(name, new Set([...(learned.get(name) ?? []), ...told]))
    yield* withHabits(model, ask)
  }
}
