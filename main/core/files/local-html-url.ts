/** Finds "/a/../b" and "/a/.", but not "/a/..b". */
const traversal = /(?:^|\/)\.{1,2}(?:\/|$)/
/** An encoded dot, slash, backslash or null character. */
const hiddenCharacter = /%(?:2e|2f|5c|00)/i

/**
 * Returns the normalised URL of a local web page. Throws for any other URL, and for one that could also be read as
 * another path, such as "file:///a/%252e%252e/b.html".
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

/** Whether a text matches the pattern under up to three layers of percent-encoding. True if it can't be decoded. */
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
