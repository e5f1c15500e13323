import { detectImageType } from "../features/images/image-type.ts"

/** Throws if the bytes are no image. */
export async function getImageMetadata(bytes: Uint8Array): Promise<{ width: number; height: number }> {
  const kind = detectImageType(bytes)
  if (!kind) throw new Error("This is no picture")
  return { width: kind.width, height: kind.height }
}
