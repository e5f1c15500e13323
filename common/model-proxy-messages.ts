/** A route of the model-request proxy: its worker forwards requests for `routeId` to this URL. */
export interface ProxyRoute {
  routeId: string
  upstreamBaseUrl: string
  /** The read timeout for the provider's response. */
  timeoutMs: number
}

export type ToProxyWorker = ({ type: "route.upsert"; requestId: string } & ProxyRoute) | { type: "shutdown" }

export type FromProxyWorker =
  | { type: "ready"; port: number }
  | { type: "route.ready"; requestId: string }
  | { type: "route.error"; requestId: string; message: string }

/**
 * The environment variable with the port of the previous worker. A new worker reuses that port if it is free, since the
 * gateway continues to use the old URL until a running reply ends.
 */
export const proxyPortVariable = "TESSRO_MODEL_PROXY_PORT"
