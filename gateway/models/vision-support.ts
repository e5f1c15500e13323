import type { ImageBlock } from "../protocol/messages.ts"
import { hasSendableImage, newestImagesIndex, newestPromptIndex } from "./image-history.ts"
import { ModelError, type ModelPart, type RequestMessage, referenceTo } from "./model.ts"
import type { ModelSettings } from "./resolve-model.ts"

/** Which images a model is sent. */
export type VisionSupport = {
  seesImages: boolean
  /** Only those from `newestImagesIndex` on. */
  onlyNewest?: boolean
  /** Only formats that every provider accepts. */
  onlyCommonTypes?: boolean
}

/** Whether a model accepts images, learned from the first one. Lost when the gateway ends. */
const cachedVision = new Map<string, boolean>()
/**
 * For models that accept only the newest images: the id of the message where these begin. Otherwise each step would
 * send all images first, in vain.
 */
const onlyNewestFrom = new Map<string, string>()
const commonTypesOnlyModels = new Set<string>()

/** The error is about a single image, or about their number: the model accepts others. */
const badImage = new RegExp(
  [
    "too (large|big|small|many)|exceed|limit\\b|at most [1-9]|dimension|pixel|corrupt|safety|policy|sensitive|inspect|moderat",
    "(could not|cannot|unable to|failed to) (process|decode|load|download|identify) .{0,20}image\\b",
    "(invalid|valid|unsupported|empty) image\\b(?! input)|media.?type|mime",
    "image.{0,20}format|图片.{0,8}格式|(one|single) image\\b|(multiple|fewer) images",
  ].join("|"),
  "i",
)
/** The request has too many bytes. Compaction would help as well, but remove more than images. */
const tooManyBytes = /request_too_large|(entity|payload|body).{0,20}too.large|exceeds the maximum size/i
const aboutImages = /image|picture|vision|multi-?modal|mmproj|图/i
/** Whether an error may be about images. "Provider returned error" doesn't mean that the model rejects them. */
const namesReason = (text: string) => aboutImages.test(text) || /\bcontent\b/i.test(text)

/**
 * Sends images unless the model is known not to accept them, which most settings don't say. If the request is rejected,
 * retries with fewer images, then without any. So a chat with images can continue with any model.
 */
export async function* withVisionSupport(
  { provider, id, model }: ModelSettings,
  messages: RequestMessage[],
  ask: (attempt: VisionSupport) => AsyncIterable<ModelPart>,
): AsyncGenerator<ModelPart> {
  const name = referenceTo({ provider, id })
  const holdsImage = messages.some((_, index) => hasSendableImage(messages, index))
  const hasUncommonType = messages.some((_, index) => hasSendableImage(messages, index, isUncommonType))
  const { id: start = "" } = messages[newestImagesIndex(messages)] ?? {}
  const attempts = attemptsFor(name, messages, hasUncommonType)
  let hasBegun = false
  let lacksVision = false
  for (const attempt of (cachedVision.get(name) ?? model.input?.includes("image") ?? true) ? attempts : []) {
    const omitsImages = hasUncommonType && attempt.onlyCommonTypes
    try {
      for await (const part of ask(attempt)) {
        if (holdsImage && !hasBegun && !omitsImages) cachedVision.set(name, true)
        if (omitsImages) commonTypesOnlyModels.add(name)
        if (attempt.onlyNewest) onlyNewestFrom.set(name, start)
        hasBegun = true
        yield part
      }
      return
    } catch (error) {
      if (hasBegun || !holdsImage || !(error instanceof ModelError)) throw error
      const fault = faultOf(error)
      const isTooLarge = error.kind === "context" && tooManyBytes.test(error.refusal ?? error.message)
      if ((fault === "image" || isTooLarge) && attempt !== attempts.at(-1)) continue
      // The user is told what is wrong with a new image. An old one must not block the chat.
      const isNew = hasSendableImage(messages, newestPromptIndex(messages))
      if (!fault || (fault === "image" && isNew)) throw error
      lacksVision =
        fault === "model" && !cachedVision.get(name) && namesReason(error.refusal ?? error.message)
      break
    }
  }
  for await (const part of ask({ seesImages: false })) {
    if (!hasBegun) {
      if (lacksVision) cachedVision.set(name, false)
      if (holdsImage && !isMissingVisionReported(messages, id)) yield { type: "pictures missed" }
    }
    hasBegun = true
    yield part
  }
}

/**
 * Returns what to try in turn: many services accept only some formats, or a few images at once, and a chat collects
 * them.
 */
function attemptsFor(name: string, messages: RequestMessage[], hasUncommonType: boolean): VisionSupport[] {
  const all: VisionSupport = { seesImages: true, onlyCommonTypes: commonTypesOnlyModels.has(name) }
  const common: VisionSupport = { seesImages: true, onlyCommonTypes: true }
  const kinds = hasUncommonType && !all.onlyCommonTypes ? [all, common] : [all]
  const first = messages.findIndex((_, index) => hasSendableImage(messages, index))
  const newest = newestImagesIndex(messages)
  if (first < 0 || first >= newest) return kinds
  const last = { ...kinds.at(-1)!, onlyNewest: true }
  return onlyNewestFrom.get(name) === messages[newest]!.id ? [last] : [...kinds, last]
}

/** Returns what caused the rejection, if the request may succeed without images. */
function faultOf({ kind, message, refusal }: ModelError): "image" | "model" | undefined {
  const text = refusal ?? message
  const isRefused = kind === "other" && refusal !== undefined
  if (!isRefused && !(/other|faulty/.test(kind) && aboutImages.test(text))) return undefined
  return badImage.test(text) ? "image" : "model"
}

/** Whether an image has a format that can't always be converted, such as those of many phones. */
const isUncommonType = ({ mimeType }: ImageBlock) => /avif|bmp|hei[cf]|ico|svg|tiff/i.test(mimeType)

/** Whether the user has been told that this model sees no images, in this turn or since the newest image. */
function isMissingVisionReported(messages: RequestMessage[], id: string): boolean {
  const newest = messages.findLastIndex((_, index) => hasSendableImage(messages, index))
  const reports = (message: RequestMessage) =>
    message.role === "assistant" && message.model === id && message.missedPictures
  return messages.slice(Math.min(newest, newestPromptIndex(messages))).some(reports)
}
