import { ModelError, type ModelPart, type RequestMessage } from "./model.ts"
import type { ModelSettings } from "./resolve.ts"

/** Whether a model takes pictures, by what it did with the first. Forgotten with the end of this program. */
const known = new Map<string, boolean>()
/** Where the pictures begin that a model took alone: else each step of a run sends all of them first, in vain. */
const onlyNewestFrom = new Map<string, string>()

/** One picture is at fault, or there are too many: the model takes others. */
const badPicture = new RegExp(
  [
    "too (large|big|small|many)|exceed|limit\\b|at most [1-9]|dimension|pixel|corrupt|safety|policy|sensitive|inspect|moderat",
    "(could not|cannot|unable to|failed to) (process|decode|load|download|identify) .{0,20}image\\b",
    "(invalid|valid|unsupported|empty) image\\b(?! input)|media type|mime",
  ].join("|"),
  "i",
)
const aboutPictures = /image|picture|vision|multi-?modal|mmproj/i
/** "Provider returned error" says nothing of the model, which may well take the next picture. */
const namesReason = (text: string) => aboutPictures.test(text) || /\bcontent\b/i.test(text)

/**
 * Most settings don't tell whether a model takes pictures, so they are sent, and once more left out when it refuses. A
 * chat that holds one goes on with any model then.
 */
export async function* withSight(
  { provider, id, model }: ModelSettings,
  messages: RequestMessage[],
  ask: (seesPictures: boolean, onlyNewest?: boolean) => AsyncIterable<ModelPart>,
): AsyncGenerator<ModelPart> {
  const name = `${provider}/${id}`
  const holdsPicture = messages.some((_, index) => hasPicture(messages, index))
  let hasBegun = false
  let isBlind = false
  // Many services take only a few pictures at once, and a chat collects them: then the last ones do.
  const first = messages.findIndex((_, index) => hasPicture(messages, index))
  const newest = newestPictures(messages)
  const { id: start = "" } = messages[newest] ?? {}
  const both = onlyNewestFrom.get(name) === start ? [true] : [false, true]
  const tries = holdsPicture && first < newest ? both : [false]
  for (const onlyNewest of (known.get(name) ?? model.input?.includes("image") ?? true) ? tries : []) {
    try {
      for await (const part of ask(true, onlyNewest)) {
        if (holdsPicture && !hasBegun) known.set(name, true)
        if (onlyNewest) onlyNewestFrom.set(name, start)
        hasBegun = true
        yield part
      }
      return
    } catch (error) {
      if (hasBegun || !holdsPicture || !(error instanceof ModelError)) throw error
      const fault = faultOf(error)
      if (fault === "picture" && onlyNewest !== tries.at(-1)) continue
      // The user hears what is wrong with a picture that has just come. An older one must not end the chat.
      const isNew = hasPicture(messages, newestPrompt(messages))
      if (!fault || (fault === "picture" && isNew)) throw error
      isBlind = fault === "model" && !known.get(name) && namesReason(error.refusal ?? error.message)
      break
    }
  }
  for await (const part of ask(false)) {
    if (!hasBegun) {
      if (isBlind) known.set(name, false)
      if (holdsPicture && !isTold(messages, id)) yield { type: "pictures missed" }
    }
    hasBegun = true
    yield part
  }
}

/** What a request with pictures was refused for, when it may do without them. */
function faultOf({ kind, message, refusal }: ModelError): "picture" | "model" | undefined {
  const text = refusal ?? message
  const isRefused = kind === "other" && refusal !== undefined
  if (!isRefused && !(/other|faulty/.test(kind) && aboutPictures.test(text))) return undefined
  return badPicture.test(text) ? "picture" : "model"
}

const hasPicture = (messages: RequestMessage[], index: number) =>
  messages[index]?.content.some(block => block.type === "image") && !isUnanswered(messages, index)

/**
 * No reply came to such a message. If that was for its picture, the provider would refuse each later request with it
 * too.
 */
export function isUnanswered(messages: RequestMessage[], index: number): boolean {
  let next = index + 1
  while (messages[next]?.role === "toolResult") next++
  return messages[next]?.role === "user"
}

/** Where those begin that came last: the results of one answer stand in a row. */
export function newestPictures(messages: RequestMessage[]): number {
  const last = messages.findLastIndex((_, index) => hasPicture(messages, index))
  return messages.slice(0, Math.max(last, 0)).findLastIndex(({ role }) => role === "assistant") + 1
}

/** Whether all the pictures of a request came together, in the turn at work. Of several, a summary leaves out the older. */
export function hasOnlyNewPictures(messages: RequestMessage[]): boolean {
  const places = messages.flatMap((_, index) => (hasPicture(messages, index) ? [index] : []))
  return places.length === 1 && places[0]! >= newestPrompt(messages)
}

const newestPrompt = (messages: RequestMessage[]) => messages.findLastIndex(({ role }) => role === "user")

/** Once for each turn and each model is enough, and only when there is a new picture or another model. */
function isTold(messages: RequestMessage[], id: string): boolean {
  const newest = messages.findLastIndex((_, index) => hasPicture(messages, index))
  const tells = (message: RequestMessage) =>
    message.role === "assistant" && message.model === id && message.missedPictures
  return messages.slice(Math.min(newest, newestPrompt(messages))).some(tells)
}
