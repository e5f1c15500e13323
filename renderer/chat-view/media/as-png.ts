import { sizeOf } from "./image-size.ts"

/** The clipboard takes no other pictures. */
export async function asPng(picture: Blob): Promise<Blob> {
  if (picture.type === "image/png") return picture
  const image = new Image()
  // With a blob's address, the browser gives out no drawing that has HTML in it, as many diagrams have for their labels.
  image.src = `data:${picture.type};base64,${(await picture.bytes()).toBase64()}`
  await image.decode()
  const { width, height } = await sizeOf(image)
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext("2d")!.drawImage(image, 0, 0, width, height)
  return canvas.convertToBlob({ type: "image/png" })
}
