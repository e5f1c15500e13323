import { randomUUID } from "node:crypto"
import type { IncomingMessage, Server } from "node:http"
import { type RawData, WebSocketServer } from "ws"
import { currentConfig } from "../config/config.ts"
import { log } from "../core/log.ts"
import { errorResponse, parseFrame } from "../protocol/frames.ts"
import { type Connection, send, sendEvent } from "./connection.ts"
import { callMethod } from "./methods.ts"
import { addClient, removeClient } from "./presence.ts"

const maxMessageBytes = 256 * 1024 * 1024
/** Bytes that a client may send in all before it is accepted. */
const maxUnauthenticatedBytes = 1024 * 1024
const handshakeLimitMs = 30_000

export function acceptSockets(server: Server) {
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: maxMessageBytes,
    // Processes one message per event loop turn, so that a flood from one client doesn't block the others.
    allowSynchronousEvents: false,
  })
  server.on("upgrade", (request, stream, head) => {
    stream.on("error", () => {})
    const refusal = findRefusal(request)
    if (refusal) return stream.end(`HTTP/1.1 ${refusal}\r\nConnection: close\r\n\r\n`)
    sockets.handleUpgrade(request, stream, head, socket => {
      const { remoteAddress = "" } = request.socket
      const connection: Connection = { socket, remoteAddress, nonce: randomUUID() }
      stream.on("data", () => {
        if (!connection.client && request.socket.bytesRead > maxUnauthenticatedBytes) socket.terminate()
      })
      open(connection)
    })
  })
}

function findRefusal({ url, headers: { origin }, socket }: IncomingMessage) {
  if (url?.split("?")[0] !== "/ws") return "404 Not Found"
  // Only browsers send an origin. Any website that the user visits could try to connect to this port.
  const allowed = currentConfig().gateway?.controlUi?.allowedOrigins ?? []
  const own = `http://127.0.0.1:${socket.localPort}`
  return origin === undefined || [...allowed, own].includes(origin) ? undefined : "403 Forbidden"
}

function open(connection: Connection) {
  const { socket, nonce } = connection
  const handshakeTimer = setTimeout(() => connection.client || socket.terminate(), handshakeLimitMs)
  socket.on("error", error => log.info(`A connection failed: ${error.message}`))
  socket.on("close", () => {
    clearTimeout(handshakeTimer)
    removeClient(connection)
  })
  socket.on("message", (data, isBinary) => {
    receive(connection, data, isBinary).catch(error => log.error(`Message: ${error.stack}`))
  })
  sendEvent(connection, "connect.challenge", { nonce })
}

async function receive(connection: Connection, data: RawData, isBinary: boolean) {
  const frame = isBinary ? undefined : parseFrame(data.toString())
  if (!frame) {
    if (connection.client) log.info("A malformed message was ignored")
    else connection.socket.close(1008, "malformed message")
    return
  }
  const { id, method, params } = frame
  if (typeof id !== "string") return log.info("A message without an id was ignored")
  try {
    if (typeof method !== "string") throw new Error('invalid request: "method" must be a text')
    const payload = await callMethod(method, params, connection)
    send(connection, { type: "res", id, ok: true, payload })
    if (method === "connect") addClient(connection)
  } catch (error) {
    send(connection, errorResponse(id, error))
  }
}
