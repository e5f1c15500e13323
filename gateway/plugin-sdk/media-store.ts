import { detectImageType } from "../features/images/image-type.ts"
import { saveImage } from "../features/images/save-image.ts"

/** Stores an image in the gateway's own folder. Detects its type from the bytes, whatever the caller says. */
export async function saveMediaBuffer(
  bytes: Uint8Array,
  _mimeType: string,
  _folder: "generated",
  maxBytes: number,
  fileName = "",
): Promise<{ path: string; contentType: string; size: number }> {
  if (bytes.length > maxBytes) throw new Error(`The picture is larger than ${maxBytes} bytes`)
  const kind = detectImageType(bytes)
  if (!kind) throw new Error("Only pictures can be kept")
  const path = saveImage(bytes, fileName.replace(/\.\w+$/, ""), kind.extension)
  return { path, contentType: kind.mimeType, size: bytes.length }
}
