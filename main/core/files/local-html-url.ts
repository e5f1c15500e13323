const traversal = /(?:^|\/)\.{1,2}(?:\/|$)/
const hiddenCharacter = /%(?:2e|2f|5c|00)/i

/**
 * The one form in which a local web page may be opened. Anything with a second reading is refused, so that no
 * address can lead to another file than it seems to.
 */
export function canonicalLocalHtmlUrl(text: string): string {
  const address = text.trim()
  const path = address.slice("file://".length)
  const url = URL.parse(address)
  const allowed =
    address.startsWith("file:///") &&
    !hiddenCharacter.test(address) &&
    !matchesDecoded(path, traversal) &&
    !matchesDecoded(path, /^\/\//) &&
    url?.protocol === "file:" &&
    !(url.host || url.username || url.password || url.search || url.hash) &&
    !matchesDecoded(url.pathname, /^\/\//) &&
    /\.html?$/i.test(url.pathname)
  if (!allowed) throw new Error("Only canonical local HTML file URLs are allowed")
  return url.href
}

/** Looks under up to three layers of percent-encoding. What can't be decoded counts as a match. */
function matchesDecoded(text: string, pattern: RegExp): boolean {
  let current = text
  for (let round = 0; !pattern.test(current); round++) {
    if (round === 3) return false
    try {
      const decoded = decodeURIComponent(current)
      if (decoded === current) return false
      current = decoded
    } catch {
      return true
    }
  }
  return true
}
