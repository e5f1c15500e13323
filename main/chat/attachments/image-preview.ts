import { readFile, stat } from "node:fs/promises"
import { nativeImage } from "#shell"
import { isHeavySvg } from "../files/is-heavy-svg.ts"

const maxSide = 512

/** Bytes. A sparse file can have two gigabytes without taking any space. */
const maxImageBytes = 100 * 1024 * 1024

/** Throws if the file is too large for an image. */
export async function readImageFile(path: string): Promise<Buffer> {
  if ((await stat(path)).size > maxImageBytes) throw new Error(`${path} is too large for a preview`)
  return readFile(path)
}

/** Returns the image as a data URL, smaller if it is large, or null if the file is no image. */
export async function imageFileToDataUrl(path: string, mimeType: string): Promise<string | null> {
  try {
    return await imageBufferToDataUrl(await readImageFile(path), mimeType)
  } catch {
    return null
  }
}

/** Like `imageFileToDataUrl`, for bytes. */
export async function imageBufferToDataUrl(bytes: Buffer, mimeType: string): Promise<string | null> {
  const original = () => `data:${mimeType};base64,${bytes.toString("base64")}`
  // Left to the page: here, a drawing with many filters would take a thread for hours.
  if (mimeType === "image/svg+xml") return isHeavySvg(bytes) ? null : original()
  try {
    const image = await nativeImage.createFromBuffer(bytes)
    if (image.isEmpty()) return null
    const { width, height } = image.getSize()
    if (Math.max(width, height) <= maxSide) return original()
    const small = await image.resize(width >= height ? { width: maxSide } : { height: maxSide })
    return `data:image/png;base64,${(await small.toPNG()).toString("base64")}`
  } catch {
    return null
  }
}
