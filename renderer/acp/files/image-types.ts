/** Returns "png" if the type isn't an image's. */
export function imageExtensionForMime(mimeType: string): string {
  const subtype = /^image\/([^+]+)/i.exec(mimeType)?.[1]?.toLowerCase()
  return subtype === "jpeg" ? "jpg" : (subtype ?? "png")
}

/** Splits an image's data URL. Returns undefined for any other text. */
export function splitImageDataUrl(source: string): { mimeType: string; base64: string } | undefined {
  const [, mimeType, base64] = /^data:(image\/[^;,]+);base64,(.+)$/is.exec(source) ?? []
  return mimeType && base64 ? { mimeType, base64 } : undefined
}
