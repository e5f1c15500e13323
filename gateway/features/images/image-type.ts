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

export type ImageType = { extension: string; mimeType: string; width: number; height: number }

/** Detects the type from the bytes, since services often report a wrong one. Returns undefined if they are no image. */
export function detectImageType(bytes: Uint8Array): ImageType | undefined {
  try {
    const { type: extension = "", width, height } = imageSize(bytes)
    const mimeType = mimeTypes[extension]
    return mimeType ? { extension: extension, mimeType, width, height } : undefined
  } catch {
    return undefined
  }
}
