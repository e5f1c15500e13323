import { hasPlatformUrl } from "./endpoints.ts"

const maxRedirects = 5

/** Sends a request once, and never retries it: it may be an order. */
export async function sendToPlatform(
  url: string,
  { headers, body, ...options }: Omit<RequestInit, "body"> & { body?: unknown },
): Promise<Response> {
  if (!hasPlatformUrl()) {
    throw new Error(
      "This version of Tessro has no address for LumarixAI. Set TESSRO_LUMARIX_BASE_URL and start it again.",
    )
  }
  const all = new Headers({ Accept: "application/json" })
  for (const [name, value] of new Headers(headers)) all.set(name, value)
  const isJson = isJsonBody(body)
  if (isJson && !all.has("Content-Type")) all.set("Content-Type", "application/json")
  const content = (isJson ? JSON.stringify(body) : (body ?? undefined)) as RequestInit["body"]
  return follow(url, { ...options, headers: all, body: content })
}

/** Follows redirects itself, since `fetch` would send the key along to wherever the platform redirects. */
async function follow(url: string, request: RequestInit & { headers: Headers }): Promise<Response> {
  let at = new URL(url)
  for (let count = 0; count <= maxRedirects; count++) {
    // Not `proxyAwareFetch`, on purpose: the platform is to be requested without the user's proxy.
    const response = await fetch(at, { ...request, redirect: "manual" })
    const location = response.headers.get("location")
    if (![301, 302, 303, 307, 308].includes(response.status) || !location) return response
    await response.body?.cancel()
    const next = new URL(location, at)
    if (response.status < 307 && request.body) request = { ...request, method: "GET", body: undefined }
    if (next.origin !== at.origin && (request.body || request.headers.has("x-api-key"))) {
      throw new Error(`LumarixAI leads to another address, ${next.origin}, which must not get what was sent`)
    }
    at = next
  }
  throw new Error("LumarixAI leads from one address to the next without an end")
}

function isJsonBody(body: unknown): boolean {
  if (typeof body !== "object" || body === null || ArrayBuffer.isView(body)) return false
  return ![FormData, URLSearchParams, ArrayBuffer, Blob].some(type => body instanceof type)
}
