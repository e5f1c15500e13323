import { sizeOf } from "./image-size.ts"

/** Converts an image to PNG, the only image format that the clipboard accepts. */
export async function asPng(blob: Blob): Promise<Blob> {
  if (blob.type === "image/png") return blob
  const image = new Image()
  // A data URL, not a blob URL: with the latter, an SVG that contains HTML taints the canvas, which then can't be
  // exported. Many diagrams have HTML for their labels.
  image.src = `data:${blob.type};base64,${(await blob.bytes()).toBase64()}`
  await image.decode()
  const { width, height } = await sizeOf(image)
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext("2d")!.drawImage(image, 0, 0, width, height)
  return canvas.convertToBlob({ type: "image/png" })
}
