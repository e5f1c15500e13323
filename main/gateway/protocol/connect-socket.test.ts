import type { AddressInfo } from "node:net"
import { expect, it, vi } from "vitest"
import { type WebSocket, WebSocketServer } from "ws"
import { connectGatewaySocket } from "./connect-socket.ts"
import { generateDeviceIdentity } from "./device-keys.ts"
import type { PendingRequests } from "./pending-requests.ts"
import { receiveFrame } from "./receive-frame.ts"

const challenge = (payload: object) => JSON.stringify({ type: "event", event: "connect.challenge", payload })

/** A gateway that sends its challenge, and responds to the connect request with `response`. */
const respondWith = (response: object) => (socket: WebSocket) => {
  socket.send(challenge({ nonce: "n" }))
  socket.on("message", data => {
    const { id } = JSON.parse(data.toString())
    socket.send(JSON.stringify({ type: "res", id, ...response }))
  })
}

/** Connects to a gateway with the given behaviour. Resolves with "connected" or with the error's message. */
async function connectTo(behave: (socket: WebSocket) => void, limits?: object) {
  const server = new WebSocketServer({ port: 0 })
  server.on("connection", behave)
  const pendingRequests: PendingRequests = new Map()
  const connected = connectGatewaySocket({
    port: (server.address() as AddressInfo).port,
    deviceIdentity: generateDeviceIdentity(),
    platform: "linux",
    pendingRequests,
    getToken: async () => "secret",
    onHandshakeComplete() {},
    onMessage: frame => receiveFrame(null as never, pendingRequests, frame),
    onCloseAfterHandshake() {},
    ...limits,
  })
  const result = await connected.then(
    socket => {
      socket.terminate()
      return "connected"
    },
    (error: Error) => error.message,
  )
  expect(pendingRequests.size).toBe(0)
  server.close()
  return result
}

it.for<[what: string, behave: (socket: WebSocket) => void, outcome: string, limits?: object]>([
  ["accepts the request", respondWith({ ok: true }), "connected"],
  [
    "rejects the request",
    respondWith({ ok: false, error: { message: "gateway starting" } }),
    "gateway starting",
  ],
  ["sends no nonce", socket => socket.send(challenge({})), "Gateway connect.challenge missing nonce"],
  [
    "sends no challenge",
    () => {},
    "Timed out waiting for connect.challenge from Gateway",
    { challengeTimeoutMs: 50 },
  ],
  [
    "doesn't respond to the request",
    socket => socket.send(challenge({ nonce: "n" })),
    "Connect handshake timeout",
    { connectTimeoutMs: 50 },
  ],
  ["closes the connection", socket => socket.close(1001, "busy"), "WebSocket closed before handshake: busy"],
])("connecting has the right result if the gateway %s", async ([, behave, outcome, limits]) => {
  expect(await connectTo(behave, limits)).toBe(outcome)
})

it("another user's program doesn't receive the token", async () => {
  const other = process.getuid!() + 1
  const received: string[] = []
  const result = await connectTo(socket => {
    vi.spyOn(process, "getuid").mockReturnValue(other)
    respondWith({ ok: true })(socket)
    socket.on("message", data => received.push(data.toString()))
  })
  vi.restoreAllMocks()
  expect(result).toContain("Another user")
  expect(received).toEqual([])
})
