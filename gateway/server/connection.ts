import type { WebSocket } from "ws"

/** One open socket. Until its connect request is accepted it has no `client` and can call nothing else. */
export type Connection = {
  socket: WebSocket
  remoteAddress: string
  /** Issued with the challenge; the signature of the connect request covers it. */
  nonce: string
  client?: { id: string; mode: string; deviceId?: string }
}

/** The accepted connections. */
export const connections = new Set<Connection>()

/** A client that no longer reads would otherwise keep every event in memory. */
const mostUnsent = 512 * 1024 * 1024

export function send({ socket }: Connection, frame: object) {
  if (socket.readyState !== socket.OPEN) return
  if (socket.bufferedAmount > mostUnsent) socket.terminate()
  else socket.send(JSON.stringify(frame))
}

export function sendEvent(connection: Connection, event: string, payload: object = {}) {
  send(connection, { type: "event", event, payload })
}

/** To every client but the ACP children, which are only told about their own sessions. */
export function broadcast(event: string, payload: object = {}) {
  for (const connection of connections) {
    if (connection.client?.mode !== "cli") sendEvent(connection, event, payload)
  }
}
