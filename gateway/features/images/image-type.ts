import { imageSize } from "image-size"

/** The image types that a chat can show, by file extension. */
const mimeTypes: Record<string, string> = {
  png: "image/png",
  jpg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
  avif: "image/avif",
  bmp: "image/bmp",
}

export type ImageKind = { extension: string; mimeType: string; width: number; height: number }

/** Detects the type from the bytes, since services often report a wrong one. Returns undefined if they are no image. */
export function imageKind(bytes: Uint8Array): ImageKind | undefined {
  try {
    const { type: ending = "", width, height } = imageSize(bytes)
    const mimeType = mimeTypes[ending]
    return mimeType ? { extension: ending, mimeType, width, height } : undefined
  } catch {
    return undefined
  }
}
