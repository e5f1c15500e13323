import type { CallOptions } from "./language-model.ts"

/** Bytes in a millisecond, on a slow line. */
const slowest = 10
/** So that a model that hangs is noticed also in a chat full of pictures. */
const longest = 10 * 60_000

/** How many milliseconds the pictures of a request may need on their way: that is no silence of the provider. */
export const timeToSend = (prompt: CallOptions["prompt"]): number =>
  Math.min(bytesOfPictures(prompt) / slowest, longest)

/** As they are sent, in the form of a text. */
export function bytesOfPictures(prompt: CallOptions["prompt"]): number {
  let bytes = 0
  for (const { content } of prompt) {
    for (const part of typeof content === "string" ? [] : content) {
      if (part.type === "file" && part.data.type === "data") bytes += part.data.data.length
    }
  }
  return (bytes * 4) / 3
}
