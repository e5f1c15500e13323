const shownSource = /^(?:https?:\/\/|blob:|file:|data:image\/[a-z\d.+-]+;base64,)/i

/** Returns an image's URL if the page may show the image, or undefined. */
export function imageSource(source: unknown): string | undefined {
  const url = typeof source === "string" ? source.trim() : ""
  return shownSource.test(url) ? url : undefined
}
