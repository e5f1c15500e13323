import { readFile } from "node:fs/promises"
import { nativeImage } from "#shell"

const maxSide = 512

/** Returns the image as a data URL, smaller if it is large, or null if the file is no image. */
export async function imageFileToDataUrl(path: string, mimeType: string): Promise<string | null> {
  try {
    return await imageBufferToDataUrl(await readFile(path), mimeType)
  } catch {
    return null
  }
}

/** Like `imageFileToDataUrl`, for bytes. */
export async function imageBufferToDataUrl(bytes: Buffer, mimeType: string): Promise<string | null> {
  try {
    const image = await nativeImage.createFromBuffer(bytes)
    if (image.isEmpty()) return null
    const { width, height } = image.getSize()
    if (Math.max(width, height) <= maxSide) return `data:${mimeType};base64,${bytes.toString("base64")}`
    const small = await image.resize(width >= height ? { width: maxSide } : { height: maxSide })
    return `data:image/png;base64,${(await small.toPNG()).toString("base64")}`
  } catch {
    return null
  }
}
