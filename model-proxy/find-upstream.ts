import type { ProxyRoute } from "../common/model-proxy-messages.ts"

/** Returns the route that a request's URL names, and the provider's URL for that request. */
export function findUpstream(
  routes: ReadonlyMap<string, ProxyRoute>,
  requested = "",
): { route: ProxyRoute; url: string } | undefined {
  const { pathname = "", search = "" } = URL.parse(requested, "http://127.0.0.1") ?? {}
  const [, id, rest] = /^\/providers\/([^/]+)(.*)$/.exec(pathname) ?? []
  const route = id && routes.get(decoded(id))
  return route ? { route, url: joined(route.upstreamBaseUrl.replace(/\/+$/, ""), rest!) + search } : undefined
}

/**
 * Appends the path to the provider's base URL, with one "/v1" if both have it. The gateway adds the version to a base
 * URL without one, and can't see whether the provider's, behind this proxy, has one.
 */
const joined = (address: string, path: string) =>
  (path.startsWith("/v1/") ? address.replace(/\/v1$/, "") : address) + path

function decoded(id: string): string {
  try {
    return decodeURIComponent(id)
  } catch {
    return ""
  }
}
