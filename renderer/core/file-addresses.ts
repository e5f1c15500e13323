/** The path that a "file:" address leads to. It may begin with "~", as the chat's paths do. */
export function fileUrlToPath(address: string): string | undefined {
  const url = URL.parse(address)
  if (url?.protocol !== "file:") return undefined
  return percentDecoded(url.pathname).replace(/^\/(?=(?:~|[a-z]:)\/)/i, "")
}

/** A "file:" address as a person writes it. Anything else stays as it is. */
export const fileUriToDisplayPath = (uri: string): string =>
  /^file:\/\/(?:localhost)?\//i.test(uri) ? percentDecoded(uri.replace(/^file:\/\/(?:localhost)?/i, "")) : uri

/** A text that is wrongly written stays as it is. */
export function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
