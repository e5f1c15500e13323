import type { LookupFunction } from "node:net"
import { type RawData, WebSocket } from "ws"

export const gatewayAddress = (port: number) => `ws://localhost:${port}/ws`

/** The system would have it wait behind names that a bad network never answers, for 10 seconds each. */
const lookup: LookupFunction = (_, { all }, done) =>
  all ? done(null, [{ address: "127.0.0.1", family: 4 }]) : done(null, "127.0.0.1", 4)

export const openGatewaySocket = (port: number) =>
  new WebSocket(gatewayAddress(port), { perMessageDeflate: false, lookup })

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
