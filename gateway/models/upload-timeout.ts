import type { CallOptions } from "./language-model.ts"

/** Bytes per millisecond of a slow connection. */
const minBytesPerMs = 10
/** Milliseconds. Limits the extra time, so that a model that hangs is noticed in a chat full of images, too. */
const maxUploadMs = 10 * 60_000

/** Returns the milliseconds that uploading the images of a request may take, by which the timeout is extended. */
export const uploadTimeoutMs = (prompt: CallOptions["prompt"]): number =>
  Math.min(imageBytes(prompt) / minBytesPerMs, maxUploadMs)

/** Returns the size of all images as base64. */
export function imageBytes(prompt: CallOptions["prompt"]): number {
  let bytes = 0
  for (const { content } of prompt) {
    for (const part of typeof content === "string" ? [] : content) {
      if (part.type === "file" && part.data.type === "data") bytes += part.data.data.length
    }
  }
  return (bytes * 4) / 3
}
