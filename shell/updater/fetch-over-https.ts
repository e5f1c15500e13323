import { net } from "../net/net.ts"

/**
 * Whether nobody on the way can change the response, and with it the program. Plain HTTP is allowed only from this
 * machine.
 */
const isProtected = ({ protocol, hostname }: URL) =>
  protocol === "https:" || (protocol === "http:" && /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname))

const maxRedirects = 10

/**
 * Fetches a URL, and throws if the response isn't a success. Follows redirects itself, since each URL on the way must
 * be protected.
 */
export async function fetchOverHttps(address: URL, signal: AbortSignal): Promise<Response> {
  let url = address
  for (let redirects = 0; redirects <= maxRedirects; redirects++) {
    if (!isProtected(url)) throw new Error(`Updates must come over https:, and not from ${url.origin}`)
    const response = await request(url, signal)
    const next = response.headers.get("location")
    if (response.ok) return response
    response.body?.cancel().catch(() => {})
    if (response.status < 300 || response.status > 399 || !next) {
      throw new Error(`${url.host}, the address for updates, answered with status ${response.status}`)
    }
    url = new URL(next, url)
  }
  throw new Error(`${address.host}, the address for updates, leads in circles`)
}

async function request(url: URL, signal: AbortSignal): Promise<Response> {
  try {
    // Otherwise `fetch` may unpack the archive on arrival, which then no longer has its size.
    return await net.fetch(url, { redirect: "manual", signal, headers: { "accept-encoding": "identity" } })
  } catch (error) {
    signal.throwIfAborted()
    throw new Error(`${url.host}, the address for updates, can't be reached`, { cause: error })
  }
}
