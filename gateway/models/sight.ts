import type { ImageBlock } from "../protocol/messages.ts"
import { ModelError, type ModelPart, type RequestMessage } from "./model.ts"
import { hasPicture, newestPictures, newestPrompt } from "./picture-places.ts"
import type { ModelSettings } from "./resolve.ts"

/** Which of the pictures a model is shown. */
export type Sight = {
  seesPictures: boolean
  /** Of several messages with pictures, those of the last. */
  onlyNewest?: boolean
  /** None of another kind than everybody takes. */
  onlyUsual?: boolean
}

/** Whether a model takes pictures, by what it did with the first. Forgotten with the end of this program. */
const known = new Map<string, boolean>()
/** Where the pictures begin that a model took alone: else each step of a run sends all of them first, in vain. */
const onlyNewestFrom = new Map<string, string>()
const takesOnlyUsual = new Set<string>()

/** One picture is at fault, or there are too many: the model takes others. */
const badPicture = new RegExp(
  [
    "too (large|big|small|many)|exceed|limit\\b|at most [1-9]|dimension|pixel|corrupt|safety|policy|sensitive|inspect|moderat",
    "(could not|cannot|unable to|failed to) (process|decode|load|download|identify) .{0,20}image\\b",
    "(invalid|valid|unsupported|empty) image\\b(?! input)|media.?type|mime",
    "image.{0,20}format|图片.{0,8}格式|(one|single) image\\b|(multiple|fewer) images",
  ].join("|"),
  "i",
)
/** A summary would help, too, and take more away. */
const tooManyBytes = /request_too_large|(entity|payload|body).{0,20}too.large|exceeds the maximum size/i
const aboutPictures = /image|picture|vision|multi-?modal|mmproj|图/i
/** "Provider returned error" says nothing of the model, which may well take the next picture. */
const namesReason = (text: string) => aboutPictures.test(text) || /\bcontent\b/i.test(text)

/**
 * Most settings don't tell whether a model takes pictures, so they are sent, and once more left out when it refuses. A
 * chat that holds one goes on with any model then.
 */
export async function* withSight(
  { provider, id, model }: ModelSettings,
  messages: RequestMessage[],
  ask: (sight: Sight) => AsyncIterable<ModelPart>,
): AsyncGenerator<ModelPart> {
  const name = `${provider}/${id}`
  const holdsPicture = messages.some((_, index) => hasPicture(messages, index))
  const holdsUnusual = messages.some((_, index) => hasPicture(messages, index, isUnusual))
  const { id: start = "" } = messages[newestPictures(messages)] ?? {}
  const sights = sightsFor(name, messages, holdsUnusual)
  let hasBegun = false
  let isBlind = false
  for (const sight of (known.get(name) ?? model.input?.includes("image") ?? true) ? sights : []) {
    const leavesOut = holdsUnusual && sight.onlyUsual
    try {
      for await (const part of ask(sight)) {
        if (holdsPicture && !hasBegun && !leavesOut) known.set(name, true)
        if (leavesOut) takesOnlyUsual.add(name)
        if (sight.onlyNewest) onlyNewestFrom.set(name, start)
        hasBegun = true
        yield part
      }
      return
    } catch (error) {
      if (hasBegun || !holdsPicture || !(error instanceof ModelError)) throw error
      const fault = faultOf(error)
      const isTooLarge = error.kind === "context" && tooManyBytes.test(error.refusal ?? error.message)
      if ((fault === "picture" || isTooLarge) && sight !== sights.at(-1)) continue
      // The user hears what is wrong with a picture that has just come. An older one must not end the chat.
      const isNew = hasPicture(messages, newestPrompt(messages))
      if (!fault || (fault === "picture" && isNew)) throw error
      isBlind = fault === "model" && !known.get(name) && namesReason(error.refusal ?? error.message)
      break
    }
  }
  for await (const part of ask({ seesPictures: false })) {
    if (!hasBegun) {
      if (isBlind) known.set(name, false)
      if (holdsPicture && !isTold(messages, id)) yield { type: "pictures missed" }
    }
    hasBegun = true
    yield part
  }
}

/** What to try, one after the other: many services take only some kinds, or a few at once, and a chat collects them. */
function sightsFor(name: string, messages: RequestMessage[], holdsUnusual: boolean): Sight[] {
  const all: Sight = { seesPictures: true, onlyUsual: takesOnlyUsual.has(name) }
  const usual: Sight = { seesPictures: true, onlyUsual: true }
  const kinds = holdsUnusual && !all.onlyUsual ? [all, usual] : [all]
  const first = messages.findIndex((_, index) => hasPicture(messages, index))
  const newest = newestPictures(messages)
  if (first < 0 || first >= newest) return kinds
  const last = { ...kinds.at(-1)!, onlyNewest: true }
  return onlyNewestFrom.get(name) === messages[newest]!.id ? [last] : [...kinds, last]
}

/** What a request with pictures was refused for, when it may do without them. */
function faultOf({ kind, message, refusal }: ModelError): "picture" | "model" | undefined {
  const text = refusal ?? message
  const isRefused = kind === "other" && refusal !== undefined
  if (!isRefused && !(/other|faulty/.test(kind) && aboutPictures.test(text))) return undefined
  return badPicture.test(text) ? "picture" : "model"
}

/** Those of many phones, and others that can't always be sent as usual ones. */
const isUnusual = ({ mimeType }: ImageBlock) => /avif|bmp|hei[cf]|ico|svg|tiff/i.test(mimeType)

/** Once for each turn and each model is enough, and only when there is a new picture or another model. */
function isTold(messages: RequestMessage[], id: string): boolean {
  const newest = messages.findLastIndex((_, index) => hasPicture(messages, index))
  const tells = (message: RequestMessage) =>
    message.role === "assistant" && message.model === id && message.missedPictures
  return messages.slice(Math.min(newest, newestPrompt(messages))).some(tells)
}
