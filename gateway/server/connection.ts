import type { WebSocket } from "ws"

/** An open socket. Until its connect request is accepted, it has no `client` and can't call other methods. */
export type Connection = {
  socket: WebSocket
  remoteAddress: string
  /** Sent with the challenge, and covered by the signature of the connect request. */
  nonce: string
  client?: { id: string; mode: string; deviceId?: string }
}

/** The accepted connections. */
export const connections = new Set<Connection>()

/** Bytes. Without this limit, a client that no longer reads would keep all its events in memory. */
const maxUnsentBytes = 512 * 1024 * 1024

export function send({ socket }: Connection, frame: object) {
  if (socket.readyState !== socket.OPEN) return
  if (socket.bufferedAmount > maxUnsentBytes) socket.terminate()
  else socket.send(JSON.stringify(frame))
}

export function sendEvent(connection: Connection, event: string, payload: object = {}) {
  send(connection, { type: "event", event, payload })
}

/** Sends an event to all clients, except ACP children: these only get events of their own sessions. */
export function broadcast(event: string, payload: object = {}) {
  for (const connection of connections) {
    if (connection.client?.mode !== "cli") sendEvent(connection, event, payload)
  }
}
