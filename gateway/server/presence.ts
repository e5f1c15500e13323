import { broadcast, type Connection, connections, sendEvent } from "./connection.ts"
import { health } from "./health.ts"

export const presence = () => ({ clients: [...connections].map(({ client }) => client) })

const joinListeners = new Set<(connection: Connection) => void>()

/** Calls the listener for each client that connects or reconnects, except ACP children. */
export const onJoin = (listener: (connection: Connection) => void) => void joinListeners.add(listener)

/**
 * Adds an accepted client, and sends it the current state, unless it is an ACP child. To be called after the response
 * to its connect request.
 */
export function addClient(connection: Connection) {
  if (connection.socket.readyState !== connection.socket.OPEN) return
  connections.add(connection)
  if (connection.client?.mode === "cli") return
  sendEvent(connection, "gateway.ready")
  sendEvent(connection, "health", health())
  for (const listener of joinListeners) listener(connection)
  broadcast("presence", presence())
}

export function removeClient(connection: Connection) {
  if (connections.delete(connection)) broadcast("presence", presence())
}
