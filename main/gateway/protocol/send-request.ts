/*
 * Sends one RPC call over the gateway socket and returns a promise for its answer. The promise's
 * callbacks and its timer wait in the shared `pending` map under a fresh id, so a timeout and a
 * failed send both end the call through rejectPending.
 */
import { randomUUID } from "node:crypto"
import { WebSocket } from "ws"
import type { RequestFrame } from "./frames.ts"
import { type PendingRequests, rejectPending } from "./pending-requests.ts"
import { traceFrame } from "./trace.ts"

export const defaultRpcTimeoutMs = 30_000

/** Adds the call to `pending` before anything is sent, so that even the fastest response finds it. */
export function sendRequest(
  socket: WebSocket | undefined,
  pending: PendingRequests,
  method: string,
  params?: unknown,
  timeoutMs = defaultRpcTimeoutMs,
): Promise<unknown> {
  return new Promise((resolve, reject) => {
    // Comes before the timer and the map entry, so a refused call leaves nothing to clean up.
    if (socket?.readyState !== WebSocket.OPEN) return reject(new Error("Gateway not connected"))
    const id = randomUUID()
    const timeout = setTimeout(
      () => rejectPending(pending, id, new Error(`RPC timeout: ${method}`)),
      timeoutMs,
    )
    pending.set(id, { method, resolve, reject, timeout })
    const frame: RequestFrame = { type: "req", id, method, params }
    const failed = (error: unknown) =>
      rejectPending(pending, id, new Error(`Failed to send RPC request: ${error}`))
    // JSON.stringify can throw at once, for example on cyclic `params`, while `send` may report
    // its error later through the callback.
    try {
      traceFrame("send", frame)
      socket.send(JSON.stringify(frame), error => error && failed(error))
    } catch (error) {
      failed(error)
    }
  })
}
