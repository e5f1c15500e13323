interface HeldImage {
  data: Uint8Array
  mimeType: string
}

/** The images by their URLs, for as long as they are shown. */
const imagesByUrl = new Map<string, HeldImage>()

const toDataUrl = ({ data, mimeType }: HeldImage) => `data:${mimeType};base64,${data.toBase64()}`

/** Creates a URL for an image. It may work only in this page: see `portableUrl`. */
export function createImageUrl(image: HeldImage): string {
  // A canvas with an SVG from a blob URL can't be exported if the SVG contains HTML, as the labels of many diagrams do.
  if (image.mimeType === "image/svg+xml") return toDataUrl(image)
  const url = URL.createObjectURL(new Blob([new Uint8Array(image.data)], { type: image.mimeType }))
  imagesByUrl.set(url, image)
  return url
}

export function revokeImageUrl(url: string): void {
  URL.revokeObjectURL(url)
  imagesByUrl.delete(url)
}

/** Returns a URL of the same image that works in other programs. */
export function portableUrl(url: string): string {
  const image = imagesByUrl.get(url)
  return image ? toDataUrl(image) : url
}
