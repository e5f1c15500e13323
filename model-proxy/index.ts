/**
 * Passes the gateway's requests for models on to their providers, through the user's proxy. The application starts this
 * as a separate process, and sends it the routes.
 */

import { createServer } from "node:http"
import {
  type FromProxyWorker,
  type ProxyRoute,
  proxyPortVariable,
  type ToProxyWorker,
} from "../common/model-proxy-messages.ts"
import { forwardRequest } from "./forward-request.ts"
import { proxyAgent } from "./proxy-agent.ts"

const application = process.parentPort
if (!application) throw new Error("Model proxy worker parent port is unavailable")
const send = (message: FromProxyWorker) => application.postMessage(message)

const routes = new Map<string, ProxyRoute>()
const limits = {
  // Node's default would abort a request that takes more than five minutes to send, as photos do on a slow connection.
  requestTimeout: 0,
  // Without a `requestTimeout`, this has no default. It ends connections on which no request comes.
  headersTimeout: 60_000,
}
const server = createServer(limits, (request, response) => {
  void forwardRequest({ routes, agent: proxyAgent(), request, response })
})

application.on("message", ({ data }) => {
  const message = data as ToProxyWorker
  if (message.type === "route.upsert") {
    const { type, requestId, ...route } = message
    routes.set(route.routeId, route)
    send({ type: "route.ready", requestId })
  }
  if (message.type === "shutdown") server.close(() => process.exit(0))
})

server.on("listening", () => {
  const address = server.address()
  if (address && typeof address === "object") send({ type: "ready", port: address.port })
  else process.exitCode = 1
})
// Another program may use the earlier worker's port by now.
server.once("error", () => server.listen(0, "127.0.0.1"))
server.listen(Number(process.env[proxyPortVariable] ?? 0), "127.0.0.1")
