import { isIP } from "node:net"

interface Attempt {
  message?: string
  cause?: unknown
  /** One for each address that the host name resolves to. */
  errors?: unknown[]
  /** Set if the connection failed. */
  port?: number
  address?: string
  /** Set if the DNS lookup failed. */
  hostname?: string
}

/** Whether the connection that failed was one to the user's proxy, and not to the server itself. */
export function hasFailedAtProxy(error: unknown, server: unknown): boolean {
  const { cause, errors, port, address, hostname } = Object(error) as Attempt
  const inner = errors?.[0] ?? cause
  if (inner) return hasFailedAtProxy(inner, server)
  const url = URL.parse(String(server))
  if (!url) return false
  const host = url.hostname.replace(/^\[(.*)\]$/, "$1")
  if (hostname) return hostname !== host
  if (!port) return false
  const usualPort = url.protocol === "https:" ? 443 : 80
  return port !== (Number(url.port) || usualPort) || (isIP(host) !== 0 && address !== host)
}

/** Whether the user's proxy rejected the login. Connections without a proxy never fail with these messages. */
export function isLoginRefused(error: unknown): boolean {
  const { message = "", cause } = Object(error) as Attempt
  return /\(407\)|authentication/i.test(message) || (cause !== undefined && isLoginRefused(cause))
}
