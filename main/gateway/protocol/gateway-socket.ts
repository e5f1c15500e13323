import type { LookupFunction } from "node:net"
import { type RawData, WebSocket } from "ws"

export const gatewaySocketUrl = (port: number) => `ws://localhost:${port}/ws`

/**
 * Resolves the `localhost` in the URL, which gateways get as the name of their host, to 127.0.0.1. The system's lookup
 * would queue behind names that a bad network never resolves, for 10 seconds each.
 */
const lookup: LookupFunction = (_, { all }, done) =>
  all ? done(null, [{ address: "127.0.0.1", family: 4 }]) : done(null, "127.0.0.1", 4)

export const openGatewaySocket = (port: number) =>
  new WebSocket(gatewaySocketUrl(port), { perMessageDeflate: false, lookup })

export const parseFrame = (data: RawData): unknown => JSON.parse(data.toString())

/** On a socket that is still connecting, `terminate` emits one more error, which needs a listener. */
export function terminateSocket(socket: WebSocket | undefined) {
  if (!socket) return
  socket.on("error", () => {})
  socket.terminate()
}
