import { once } from "node:events"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { servePage } from "../control-page/serve-page.ts"
import { log } from "../core/log.ts"
import { isFromOtherUser } from "./peer-user.ts"

/** Milliseconds. Closes connections that don't send a request in time. */
const limits = { headersTimeout: 10_000, requestTimeout: 10_000, connectionsCheckingInterval: 2000 }

export function createHttpServer(): Server {
  const server = createServer(limits, (request, response) => {
    servePage(request, response).catch(error => {
      log.error(`Control page: ${error.stack}`)
      if (!response.headersSent) response.writeHead(500)
      response.end("The gateway could not make this page. Its log says why.")
    })
  })
  return server.on("connection", socket => {
    if (isFromOtherUser(socket)) socket.destroy()
  })
}

/** Opens the port, or a free one if `port` is 0, and returns it. */
export async function listen(server: Server, port: number): Promise<number> {
  server.listen(port, "127.0.0.1")
  await once(server, "listening")
  return (server.address() as AddressInfo).port
}
