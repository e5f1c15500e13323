interface HeldPicture {
  data: Uint8Array
  mimeType: string
}

/** The images by their URLs, for as long as they are shown. */
const held = new Map<string, HeldPicture>()

const withData = ({ data, mimeType }: HeldPicture) => `data:${mimeType};base64,${data.toBase64()}`

/** Creates a URL for an image, which works only in this page. */
export function holdPicture(picture: HeldPicture): string {
  // A canvas with an SVG from a blob URL can't be exported if the SVG contains HTML, as the labels of many diagrams do.
  if (picture.mimeType === "image/svg+xml") return withData(picture)
  const address = URL.createObjectURL(new Blob([new Uint8Array(picture.data)], { type: picture.mimeType }))
  held.set(address, picture)
  return address
}

export function letGoOfPicture(address: string): void {
  URL.revokeObjectURL(address)
  held.delete(address)
}

/** Returns a URL of the same image that works in other programs. */
export function portableAddress(address: string): string {
  const picture = held.get(address)
  return picture ? withData(picture) : address
}
