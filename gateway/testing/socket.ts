import { once } from "node:events"
import { WebSocket } from "ws"

export type Frame = {
  type?: string
  id?: string
  ok?: boolean
  event?: string
  payload?: Record<string, unknown>
  error?: { message: string }
}

/** A bare socket: what it is sent comes out of `next`, frame by frame. */
export async function openSocket(port: number) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/ws`)
  const frames: Frame[] = []
  let wake = () => {}
  socket.on("message", data => {
    frames.push(JSON.parse(String(data)))
    wake()
  })
  socket.on("error", () => {})
  const closed = once(socket, "close").then(([code]) => code as number)
  const next = async (): Promise<Frame> => {
    while (!frames.length) {
      await new Promise<void>(resolve => {
        wake = resolve
      })
    }
    return frames.shift()!
  }
  const ask = async (id: string, method: unknown, params?: object): Promise<Frame> => {
    socket.send(JSON.stringify({ type: "req", id, method, params }))
    for (;;) {
      const frame = await next()
      if (frame.id === id) return frame
    }
  }
  const challenge = await next()
  return { socket, next, ask, closed, nonce: String(challenge.payload?.nonce) }
}
