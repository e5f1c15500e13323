import { imageSize } from "image-size"

/** Those that a chat can show, by the ending of their files. */
const mimeTypes: Record<string, string> = {
  png: "image/png",
  jpg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  avif: "image/avif",
  bmp: "image/bmp",
}

export type PictureKind = { ending: string; mimeType: string; width: number; height: number }

/** By the bytes themselves: what a service says of them is often wrong. Undefined if they are no picture. */
export function pictureKind(bytes: Uint8Array): PictureKind | undefined {
  try {
    const { type: ending = "", width, height } = imageSize(bytes)
    const mimeType = mimeTypes[ending]
    return mimeType ? { ending, mimeType, width, height } : undefined
  } catch {
    return undefined
  }
}
