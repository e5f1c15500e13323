import { net } from "#shell"

/** Fetches through the user's proxy. When that fails, a second try goes past it, unless something could happen twice. */
export const proxyAwareFetch: typeof fetch = async (input, init) => {
  try {
    return await net.fetch(input, init)
  } catch (error) {
    if (!mayRepeat(input, init, error)) throw error
    return fetch(input, init)
  }
}

function mayRepeat(input: string | URL | Request, init: RequestInit | undefined, error: unknown): boolean {
  const request = input instanceof Request ? input : undefined
  if ((init?.signal ?? request?.signal)?.aborted) return false
  const method = (init?.method ?? request?.method ?? "GET").toUpperCase()
  if (["GET", "HEAD"].includes(method)) return true
  const isSpent = request?.bodyUsed || init?.body instanceof ReadableStream
  return !isSpent && neverConnected(error)
}

/** The name wasn't found, or nobody took the call: neither the server nor the proxy, or the proxy didn't pass it on. */
const noConnection: unknown[] = [
  "connect",
  "getaddrinfo",
  "UND_ERR_CONNECT_TIMEOUT",
  "UND_ERR_PRX_CONN",
  "UND_ERR_ABORTED",
]

/** `fetch` itself only says that it failed; the reason is among the causes, one for each address that was tried. */
function neverConnected(error: unknown): boolean {
  const {
    code,
    syscall,
    cause,
    errors = [],
  } = Object(error) as NodeJS.ErrnoException & { errors?: unknown[] }
  if (noConnection.includes(code) || noConnection.includes(syscall)) return true
  return [...(cause ? [cause] : []), ...errors].some(neverConnected)
}
