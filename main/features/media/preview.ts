import { imageBufferToDataUrl, readImageFile } from "../../chat/attachments/image-preview.ts"

const maxRawBytes = 5 * 1024 * 1024

/**
 * Returns a data URL of a small image. If only the page can draw the format, it gets the file as it is, unless that is
 * large.
 */
export async function previewFromImageFile(path: string, mimeType: string): Promise<string | null> {
  try {
    const bytes = await readImageFile(path)
    const preview = await imageBufferToDataUrl(bytes, mimeType)
    if (preview || mimeType === "image/svg+xml" || bytes.length > maxRawBytes) return preview
    return `data:${mimeType};base64,${bytes.toString("base64")}`
  } catch {
    return null
  }
}
