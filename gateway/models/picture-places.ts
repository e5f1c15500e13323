import type { ImageBlock } from "../protocol/messages.ts"
import type { RequestMessage } from "./model.ts"

export const hasPicture = (messages: RequestMessage[], index: number, isWanted = (_: ImageBlock) => true) =>
  messages[index]?.content.some(block => block.type === "image" && isWanted(block)) &&
  !isUnanswered(messages, index)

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

/** Of a chart that was drawn again, the file holds the newest alone: each earlier look at it would show that one, too. */
export function isSeenAgain(messages: RequestMessage[], index: number, { path }: ImageBlock): boolean {
  const isSame = (block: ImageBlock) => block.path === path
  return messages.some(
    ({ role }, later) => later > index && role === "toolResult" && hasPicture(messages, later, isSame),
  )
}

/** Whether all the pictures of a request came together, in the turn at work. Of several, a summary leaves out the older. */
export function hasOnlyNewPictures(messages: RequestMessage[]): boolean {
  const places = messages.flatMap((_, index) => (hasPicture(messages, index) ? [index] : []))
  return places.length === 1 && places[0]! >= newestPrompt(messages)
}

export const newestPrompt = (messages: RequestMessage[]) =>
  messages.findLastIndex(({ role }) => role === "user")
