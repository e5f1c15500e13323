/** Returns the path of a "file:" URL, or undefined. As in chats, it can begin with "~": "file:///~/a" gives "~/a". */
export function fileUrlToPath(url: string): string | undefined {
  const parsed = URL.parse(url)
  if (parsed?.protocol !== "file:") return undefined
  return percentDecoded(parsed.pathname).replace(/^\/(?=(?:~|[a-z]:)\/)/i, "")
}

/** Returns the path of a local "file:" URL as a person writes it, and anything else unchanged. */
export const fileUriToDisplayPath = (uri: string): string =>
  /^file:\/\/(?:localhost)?\//i.test(uri) ? percentDecoded(uri.replace(/^file:\/\/(?:localhost)?/i, "")) : uri

/** Decodes a percent-encoded text. Returns an invalid one unchanged. */
export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
