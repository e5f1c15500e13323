import { readFile } from "node:fs/promises"
import { imageBufferToDataUrl } from "../../chat/attachments/image-preview.ts"

const largestUndecoded = 5 * 1024 * 1024

const dataUrl = (bytes: Buffer, mimeType: string) => `data:${mimeType};base64,${bytes.toString("base64")}`

/** Null for what is no picture. */
export async function previewFromImageBuffer(bytes: Buffer, mimeType: string): Promise<string | null> {
  if (mimeType === "image/svg+xml") return dataUrl(bytes, mimeType)
  return imageBufferToDataUrl(bytes, mimeType)
}

/** A file in a format that only the page can draw is handed over as it is, unless it is large. */
export async function previewFromImageFile(path: string, mimeType: string): Promise<string | null> {
  try {
    const bytes = await readFile(path)
    const preview = await previewFromImageBuffer(bytes, mimeType)
    return preview ?? (bytes.length <= largestUndecoded ? dataUrl(bytes, mimeType) : null)
  } catch {
    return null
  }
}
