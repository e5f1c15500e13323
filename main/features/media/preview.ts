import { readFile } from "node:fs/promises"
import { imageBufferToDataUrl } from "../../chat/attachments/image-preview.ts"

const maxRawBytes = 5 * 1024 * 1024

const dataUrl = (bytes: Buffer, mimeType: string) => `data:${mimeType};base64,${bytes.toString("base64")}`

/** Returns a data URL of a small image, or null if the bytes are no image. */
export async function previewFromImageBuffer(bytes: Buffer, mimeType: string): Promise<string | null> {
  if (mimeType === "image/svg+xml") return dataUrl(bytes, mimeType)
  return imageBufferToDataUrl(bytes, mimeType)
}

/**
 * Returns a data URL of a small image. If only the page can draw the format, it gets the file as it is, unless that is
 * large.
 */
export async function previewFromImageFile(path: string, mimeType: string): Promise<string | null> {
  try {
    const bytes = await readFile(path)
    const preview = await previewFromImageBuffer(bytes, mimeType)
    return preview ?? (bytes.length <= maxRawBytes ? dataUrl(bytes, mimeType) : null)
  } catch {
    return null
  }
}
