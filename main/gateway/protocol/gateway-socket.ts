import { type RawData, WebSocket } from "ws"

export const gatewayAddress = (port: number) => `ws://localhost:${port}/ws`

export const openGatewaySocket = (port: number) =>
  new WebSocket(gatewayAddress(port), { perMessageDeflate: false })

export const parseFrame = (data: RawData): unknown => JSON.parse(data.toString())

/** Where `localhost` has two addresses, a refused connection arrives as a list of errors without a message. */
export function unwrapSocketError(error: Error): Error {
  const first = error instanceof AggregateError && !error.message ? error.errors[0] : undefined
  return first instanceof Error ? first : error
}

/** `terminate` on a socket that still connects emits one more error, so somebody has to listen. */
export function terminateSocket(socket: WebSocket | undefined) {
  if (!socket) return
  socket.on("error", () => {})
  socket.terminate()
}
