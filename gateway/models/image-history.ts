import type { ImageBlock } from "../protocol/messages.ts"
import type { RequestMessage } from "./model.ts"

/** Whether a message has an image that can be sent again: see `isUnanswered`. */
export const hasSendableImage = (
  messages: RequestMessage[],
  index: number,
  matches = (_: ImageBlock) => true,
) =>
  messages[index]?.content.some(block => block.type === "image" && matches(block)) &&
  !isUnanswered(messages, index)

/**
 * Whether a message got no reply. If its image was the reason, the provider would reject every later request with it,
 * too.
 */
export function isUnanswered(messages: RequestMessage[], index: number): boolean {
  let next = index + 1
  while (messages[next]?.role === "toolResult") next++
  return messages[next]?.role === "user"
}

/** Returns the index where the newest images begin. The results of one reply belong together. */
export function newestImagesIndex(messages: RequestMessage[]): number {
  const last = messages.findLastIndex((_, index) => hasSendableImage(messages, index))
  return messages.slice(0, Math.max(last, 0)).findLastIndex(({ role }) => role === "assistant") + 1
}

/**
 * Whether a later tool result shows the same file. If a chart was drawn again, the file has only the newest version,
 * and an earlier result would show that one, too.
 */
export function isShownAgain(messages: RequestMessage[], index: number, { path }: ImageBlock): boolean {
  const isSame = (block: ImageBlock) => block.path === path
  return messages.some(
    ({ role }, later) => later > index && role === "toolResult" && hasSendableImage(messages, later, isSame),
  )
}

/**
 * Whether all images of a request came together, in the current turn. Otherwise compaction can leave out the older
 * ones.
 */
export function hasOnlyNewImages(messages: RequestMessage[]): boolean {
  const indexes = messages.flatMap((_, index) => (hasSendableImage(messages, index) ? [index] : []))
  return indexes.length === 1 && indexes[0]! >= newestPromptIndex(messages)
}

export const newestPromptIndex = (messages: RequestMessage[]) =>
  messages.findLastIndex(({ role }) => role === "user")
