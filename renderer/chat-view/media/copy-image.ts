import { hostApi } from "../../core/host/host-api.ts"
import { asPng } from "./as-png.ts"

export interface ImageToCopy {
  base64?: string
  /** Ignored unless it is a "data:" URL. */
  preview?: string | null
  filePath?: string
  mimeType?: string
}

/** Copies an image to the clipboard. Returns false if that fails, as for an image that only has a URL on the web. */
export async function copyImageToClipboard(image: ImageToCopy): Promise<boolean> {
  try {
    const blob = await readImage(image)
    return blob ? await writeImage(blob) : false
  } catch {
    return false
  }
}

async function readImage({ base64, preview, filePath, mimeType }: ImageToCopy): Promise<Blob | undefined> {
  const type = mimeType?.startsWith("image/") ? mimeType : "image/png"
  const url = base64 ? `data:${type};base64,${base64}` : preview
  if (url?.startsWith("data:")) return (await fetch(url)).blob()
  const file = filePath ? await hostApi.files.readBinary(filePath) : undefined
  return file?.ok && file.data.length > 0
    ? new Blob([new Uint8Array(file.data)], { type: file.mimeType || type })
    : undefined
}

export async function writeImage(image: Blob): Promise<boolean> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ "image/png": await asPng(image) })])
    return true
  } catch (error) {
    console.warn("An image could not be copied:", error)
    return false
  }
}
