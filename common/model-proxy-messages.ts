/** Where the model-request proxy's worker passes the requests for one provider on to. */
export interface ProxyRoute {
  routeId: string
  upstreamBaseUrl: string
  /** How long the provider may be silent. */
  timeoutMs: number
}

export type ToProxyWorker = ({ type: "route.upsert"; requestId: string } & ProxyRoute) | { type: "shutdown" }

export type FromProxyWorker =
  | { type: "ready"; port: number }
  | { type: "route.ready"; requestId: string }
  | { type: "route.error"; requestId: string; message: string }

/** Tells a worker on which port an earlier one was: a reply that has begun only knows that address. */
export const proxyPortVariable = "TESSRO_MODEL_PROXY_PORT"
