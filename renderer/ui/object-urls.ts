interface HeldPicture {
  data: Uint8Array
  mimeType: string
}

/** By their addresses, as long as they are shown. */
const held = new Map<string, HeldPicture>()

const withData = ({ data, mimeType }: HeldPicture) => `data:${mimeType};base64,${data.toBase64()}`

/** An address for a picture, for this page alone. */
export function holdPicture(picture: HeldPicture): string {
  // With another address, the browser gives out no drawing that has HTML in it, as many diagrams have for their labels.
  if (picture.mimeType === "image/svg+xml") return withData(picture)
  const address = URL.createObjectURL(new Blob([new Uint8Array(picture.data)], { type: picture.mimeType }))
  held.set(address, picture)
  return address
}

export function letGoOfPicture(address: string): void {
  URL.revokeObjectURL(address)
  held.delete(address)
}

/** The same picture for other programs. */
export function portableAddress(address: string): string {
  const picture = held.get(address)
  return picture ? withData(picture) : address
}
