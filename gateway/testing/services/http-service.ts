import { once } from "node:events"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import type { AddressInfo, Socket } from "node:net"

export type ReceivedRequest = {
  path: string
  method: string
  headers: IncomingMessage["headers"]
  body: Content
}
// biome-ignore lint/suspicious/noExplicitAny: a stand-in looks into whatever was sent
type Content = any

/**
 * Buffers and `Response`s are sent as they are, everything else as JSON. `status` is the HTTP status, and left out of
 * the JSON.
 */
export type FakeResponse = Buffer | Response | { status?: number; [field: string]: unknown } | unknown[]

/** Starts a local server for a fake service that speaks JSON. `server` can take WebSockets as well. */
export async function startHttpService(
  respondTo: (asked: ReceivedRequest) => FakeResponse | Promise<FakeResponse>,
) {
  const handle = async (request: IncomingMessage, response: ServerResponse) => {
    let text = ""
    for await (const chunk of request) text += chunk
    const { url = "/", method = "GET", headers } = request
    const returned = await respondTo({ path: url, method, headers, body: parse(text) })
    if (Buffer.isBuffer(returned)) return response.end(returned)
    if (returned instanceof Response) return passOn(returned, response)
    const { status = 200, ...content } = Array.isArray(returned) ? {} : returned
    response.writeHead(status, { "content-type": "application/json" })
    response.end(JSON.stringify(Array.isArray(returned) ? returned : content))
  }
  const server: Server = createServer((request, response) => {
    // The client has disconnected in the middle of the request, or `respondTo` has thrown an error to break the
    // connection.
    handle(request, response).catch(() => response.destroy())
  })
  const open = new Set<Socket>()
  server.on("connection", socket => {
    open.add(socket)
    socket.on("close", () => open.delete(socket))
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  const breakDown = () => {
    for (const socket of open) socket.destroy()
  }
  return {
    server,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    breakDown,
    close() {
      breakDown()
      server.close()
    },
  }
}

async function passOn(returned: Response, response: ServerResponse) {
  response.writeHead(returned.status, Object.fromEntries(returned.headers))
  for await (const chunk of returned.body ?? []) response.write(chunk)
  response.end()
}

/** Parses JSON, or else a URL-encoded form into an object of strings. */
function parse(text: string): Content {
  try {
    return JSON.parse(text || "{}")
  } catch {
    return Object.fromEntries(new URLSearchParams(text))
  }
}
