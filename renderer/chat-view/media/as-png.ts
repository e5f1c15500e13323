/** The clipboard takes no other pictures. */
export async function asPng(picture: Blob): Promise<Blob> {
  if (picture.type === "image/png") return picture
  const address = URL.createObjectURL(picture)
  try {
    const image = new Image()
    image.src = address
    await image.decode()
    const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
    canvas.getContext("2d")!.drawImage(image, 0, 0)
    return await canvas.convertToBlob({ type: "image/png" })
  } finally {
    URL.revokeObjectURL(address)
  }
}
