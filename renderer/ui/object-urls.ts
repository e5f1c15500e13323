interface HeldImage {
  data: Uint8Array
  mimeType: string
}

/** The images by their URLs, for as long as they are shown. */
const held = new Map<string, HeldImage>()

const withData = ({ data, mimeType }: HeldImage) => `data:${mimeType};base64,${data.toBase64()}`

/** Creates a URL for an image. It may work only in this page: see `portableUrl`. */
export function holdImage(image: HeldImage): string {
  // A canvas with an SVG from a blob URL can't be exported if the SVG contains HTML, as the labels of many diagrams do.
  if (image.mimeType === "image/svg+xml") return withData(image)
  const address = URL.createObjectURL(new Blob([new Uint8Array(image.data)], { type: image.mimeType }))
  held.set(address, image)
  return address
}

export function letGoOfImage(address: string): void {
  URL.revokeObjectURL(address)
  held.delete(address)
}

/** Returns a URL of the same image that works in other programs. */
export function portableUrl(address: string): string {
  const image = held.get(address)
  return image ? withData(image) : address
}
