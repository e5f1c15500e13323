export function isWebUrl(text: string): boolean {
  const protocol = URL.parse(text.trim())?.protocol
  return protocol === "http:" || protocol === "https:"
}
