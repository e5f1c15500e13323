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

export type PictureKind = { ending: string; mimeType: string; width: number; height: number }

/** Detects the type from the bytes, since services often report a wrong one. Returns undefined if they are no image. */
export function pictureKind(bytes: Uint8Array): PictureKind | undefined {
  try {
    const { type: ending = "", width, height } = imageSize(bytes)
    const mimeType = mimeTypes[ending]
    return mimeType ? { ending, mimeType, width, height } : undefined
  } catch {
    return undefined
  }
}
