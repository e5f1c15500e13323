/** The path that a "file:" address leads to. */
export function fileUrlToPath(address: string): string | undefined {
  const url = URL.parse(address)
  if (url?.protocol !== "file:") return undefined
  return decoded(url.pathname).replace(/^\/(?=[a-z]:\/)/i, "")
}

/** A "file:" address as a person writes it. Anything else stays as it is. */
export const fileUriToDisplayPath = (uri: string): string =>
  /^file:\/\/(?:localhost)?\//i.test(uri) ? decoded(uri.replace(/^file:\/\/(?:localhost)?/i, "")) : uri

function decoded(path: string): string {
  try {
    return decodeURIComponent(path)
  } catch {
    return path
  }
}
