import type { ProxyRoute } from "../common/model-proxy-messages.ts"

/** The route that a request's address names, and the provider's address for it. */
export function findUpstream(
  routes: ReadonlyMap<string, ProxyRoute>,
  requested = "",
): { route: ProxyRoute; url: string } | undefined {
  const { pathname = "", search = "" } = URL.parse(requested, "http://127.0.0.1") ?? {}
  const [, id, rest] = /^\/providers\/([^/]+)(.*)$/.exec(pathname) ?? []
  const route = id && routes.get(decoded(id))
  return route ? { route, url: joined(route.upstreamBaseUrl.replace(/\/+$/, ""), rest!) + search } : undefined
}

/** The gateway adds the version to an address without one. Behind this proxy it can't see whether there is one. */
const joined = (address: string, path: string) =>
  (path.startsWith("/v1/") ? address.replace(/\/v1$/, "") : address) + path

function decoded(id: string): string {
  try {
    return decodeURIComponent(id)
  } catch {
    return ""
  }
}
