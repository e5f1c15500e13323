import { once } from "node:events"
import { WebSocket } from "ws"

// biome-ignore lint/suspicious/noExplicitAny: a test looks into whatever the program sent
export type Sent = any

/**
 * Opens a connection that hasn't logged in yet. `ask` resolves with the response, and `events` collects the events in
 * order.
 */
export async function openSocket(port: number) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/ws`)
  const events: { event: string; payload: Sent }[] = []
  const responseHandlers = new Map<string, (frame: Sent) => void>()
  socket.on("message", data => {
    const frame = JSON.parse(String(data))
    if (frame.type === "event") events.push(frame)
    else responseHandlers.get(frame.id)?.(frame)
  })
  socket.on("error", () => {})
  const closed = once(socket, "close").then(([code]) => code as number)
  const ask = (id: string, method: unknown, params?: object): Promise<Sent> => {
    const { promise, resolve } = Promise.withResolvers<Sent>()
    responseHandlers.set(id, resolve)
    socket.send(JSON.stringify({ type: "req", id, method, params }))
    return promise
  }
  await once(socket, "message")
  return { socket, events, ask, closed, nonce: String(events[0]?.payload.nonce) }
}
