import { once } from "node:events"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { version } from "../config/version.ts"
import { state } from "./state.ts"

const headers = {
  "Content-Type": "text/html; charset=utf-8",
  "X-Frame-Options": "DENY",
  "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
}

/** Whoever connects and then asks for nothing is not kept for long. */
const limits = { headersTimeout: 10_000, requestTimeout: 10_000, connectionsCheckingInterval: 2000 }

export function createHttpServer(): Server {
  return createServer(limits, (request, response) => {
    const found = request.url?.split("?")[0] === "/"
    response.writeHead(found ? 200 : 404, headers).end(found ? page() : "Not found")
  })
}

/** Answers the port, which is a free one when 0 was asked for. */
export async function listen(server: Server, port: number): Promise<number> {
  server.listen(port, "127.0.0.1")
  await once(server, "listening")
  return (server.address() as AddressInfo).port
}

const page = () => `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>Brantlix gateway</title>
  <style>body { font: 16px/1.5 system-ui, sans-serif; margin: 4rem auto; max-width: 30rem }</style>
  <h1>Brantlix gateway</h1>
  <p>Version ${version}, ${state.ready ? "running" : "starting"}.</p>
</html>
`
