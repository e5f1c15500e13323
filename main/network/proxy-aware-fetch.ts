import { net } from "#shell"

/** Fetches through the user's proxy. If that fails, retries without it, unless the request might take effect twice. */
export const proxyAwareFetch: typeof fetch = async (input, init) => {
  try {
    return await net.fetch(input, init)
  } catch (error) {
    if (!canRetry(input, init, error)) throw error
    return fetch(input, init)
  }
}

function canRetry(input: string | URL | Request, init: RequestInit | undefined, error: unknown): boolean {
  const request = input instanceof Request ? input : undefined
  if ((init?.signal ?? request?.signal)?.aborted) return false
  const method = (init?.method ?? request?.method ?? "GET").toUpperCase()
  if (["GET", "HEAD"].includes(method)) return true
  const isSpent = request?.bodyUsed || init?.body instanceof ReadableStream
  return !isSpent && neverConnected(error)
}

/** The name wasn't found, the server or the proxy accepted no connection, or the proxy didn't forward the request. */
const connectionErrors: unknown[] = [
  "connect",
  "getaddrinfo",
  "UND_ERR_CONNECT_TIMEOUT",
  "UND_ERR_PRX_CONN",
  "UND_ERR_ABORTED",
]

/**
 * Whether an error means that there was no connection. The error of `fetch` only has the reason among its causes, one
 * for each address that was tried.
 */
function neverConnected(error: unknown): boolean {
  const {
    code,
    syscall,
    cause,
    errors = [],
  } = Object(error) as NodeJS.ErrnoException & { errors?: unknown[] }
  if (connectionErrors.includes(code) || connectionErrors.includes(syscall)) return true
  return [...(cause ? [cause] : []), ...errors].some(neverConnected)
}
