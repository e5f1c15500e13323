/** Finds the login in a complete URL. Its password can contain an "@", too. */
const login = /(?<=:\/\/).*(?=@)/

/** The default ports, which `URL` drops. */
const defaultPorts: Record<string, number> = { "http:": 80, "https:": 443 }

/**
 * Completes and normalises a proxy URL as people type it ("127.0.0.1:7890", "socks5:host:1080"). Returns "" for a blank
 * text, and throws for one that is no proxy's URL.
 */
export function normaliseProxyUrl(text: string): string {
  const trimmed = text.trim()
  if (!trimmed) return ""
  const complete = withScheme(trimmed.replace(/^(https?|socks5?):(?=[^/])/i, "$1://"))
  const url = URL.parse(complete.replace(login, encodeLogin))
  if (!url?.hostname || !["http:", "https:", "socks:", "socks5:"].includes(url.protocol)) {
    throw new Error("Invalid proxy URL")
  }
  return url.pathname === "/" && !url.search && !url.hash ? url.href.replace(/\/$/, "") : url.href
}

/**
 * Encodes the characters of a login such as `COMPANY\me:pa#ss` that `URL` would take for the end of the host, and the "%"
 * of `100%` or `a%b5`, at which programs that decode the login fail. That of `p%40ss` stays.
 */
const encodeLogin = (text: string) =>
  text.replace(/(%[\da-f]{2})+|[%\\/?#]/gi, part => (isEncoded(part) ? part : encodeURIComponent(part)))

function isEncoded(text: string): boolean {
  try {
    return decodeURIComponent(text) !== text
  } catch {
    return false
  }
}

/** Completes "host:port" to an HTTP proxy's URL. An empty text stays empty. */
export const withScheme = (text: string): string =>
  !text || /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? text : `http://${text}`

/**
 * Adds the default port to a proxy URL without one, for environment variables: curl, and git with it, would use port
 * 1080 instead of 80.
 */
export function withPort(text: string): string {
  const { protocol = "", port, href = "" } = URL.parse(text) ?? {}
  const defaultPort = defaultPorts[protocol]
  if (port || !defaultPort) return text
  // `href` has a slash after the host, even if the text has none.
  return href.replace(/^(\w+:\/\/[^/]+)(\/$)?/, `$1:${defaultPort}`)
}

/** Removes the login from a proxy URL for the log, since it may contain a password. */
export const withoutLogin = (text: string): string => text.replace(/\/\/.*@/s, "//")
