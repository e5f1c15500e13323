import { ModelError, type ModelPart, referenceTo } from "./model.ts"

/** Quirks: what a model wants that others don't, recognised by the error with which it rejects the usual request. */
const quirkPatterns = {
  /** Wants the reasoning of all turns back, with a placeholder where there was none. */
  allReasoning: /(reasoning_content|\.thinking)\b.{0,60}(passed back|is missing)/i,
  noReasoning:
    /reasoning_content\b.{0,80}(unsupported|not (supported|permitted)|unexpected)|not permitted.*reasoning_content/is,
  /** Wants an assistant message between a tool's result and the next user message. */
  replyAfterTools: /role '?user'? after role '?tool|after the optional system message, conversation roles/i,
  /** Wants a message of its own for each call: Llama 3 on local servers. */
  singleCalls: /single tool.?calls? at once/i,
  /** Knows no calls, only messages of the user and its own: Gemma on local servers. */
  callsAsText: /(?<!message, )conversation roles must alternate/i,
  /**
   * Wants a text with each call. Many templates of local models fail without one, each with another message: "Cannot
   * apply filter "length" to type: NullValue". This finds what servers add to it.
   */
  textWithCalls: /jinja (template|exception)|at row \d+, column \d+/i,
  /** Behind OpenRouter, Google's models want a thought signature with their calls, which the SDK loses. */
  signedCalls: /reasoning details to be preserved|missing an? .?thought_signature/i,
  /**
   * Wants no output limit. Newer OpenAI models have another name for the field, older Claude models allow less than the
   * default, and a low rate limit counts all of it in advance, so that not even "Hi" fits.
   */
  noOutputLimit: /max_completion_tokens|max_tokens: \d+ > \d+|request too large.{0,300}requested/is,
  /** Older servers, and proxies that pass on only what they know, reject the option that requests token usage. */
  noUsage: /stream_options/i,
}

export type Quirk = keyof typeof quirkPatterns
export type Quirks = ReadonlySet<Quirk>

/** Whether a quirk is one of the chat template, by which a local server makes one text of all messages. */
const isOfTemplate = (quirk: Quirk) => quirk === "textWithCalls" || quirk === "replyAfterTools"

/** By provider and model. Lost when the gateway ends. */
const cachedQuirks = new Map<string, Quirks>()

/** Adds to the cached quirks, since another chat may have found some in the meantime. */
const addQuirks = (name: string, quirks: Quirk[]) =>
  cachedQuirks.set(name, new Set([...(cachedQuirks.get(name) ?? []), ...quirks]))

/** Retries a request each time its rejection reveals a new quirk. */
export async function* withQuirks(
  model: { provider: string; id: string },
  ask: (quirks: Quirks) => AsyncIterable<ModelPart>,
): AsyncGenerator<ModelPart> {
  const name = referenceTo(model)
  const knownQuirks = cachedQuirks.get(name) ?? new Set()
  try {
    yield* ask(knownQuirks)
  } catch (error) {
    const refusal = error instanceof ModelError && error.refusal
    const revealed = (Object.keys(quirkPatterns) as Quirk[]).filter(
      quirk => refusal && quirkPatterns[quirk].test(refusal),
    )
    const newQuirks = revealed.filter(quirk => !knownQuirks.has(quirk))
    if (newQuirks.length) {
      addQuirks(name, newQuirks)
      yield* withQuirks(model, ask)
      return
    }
    if (!revealed.some(isOfTemplate) || knownQuirks.has("callsAsText")) throw error
    // Some templates fail at tool calls in any form, and all can render text. Templates have other errors, too, so this
    // quirk is cached only if it helps.
    yield* ask(new Set([...knownQuirks, "callsAsText"]))
    addQuirks(name, ["callsAsText"])
  }
}
