const shownSource = /^(?:https?:\/\/|blob:|file:|data:image\/[a-z\d.+-]+;base64,)/i

/** The address of a picture that may be drawn, else nothing. */
export function imageSource(source: unknown): string | undefined {
  const address = typeof source === "string" ? source.trim() : ""
  return shownSource.test(address) ? address : undefined
}
