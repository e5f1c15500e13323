import { setTimeout as wait } from "node:timers/promises"
import { WebSocket } from "ws"
import { parseFrame } from "../protocol/frames.ts"
import { readRuntimeFile } from "../server/runtime-file.ts"
import { connectRequest } from "./connect-request.ts"
import { gatewayGone } from "./gateway-gone.ts"

export type GatewayLink = { call: (method: string, params: object) => Promise<Record<string, unknown>> }

export type GatewayLinkListener = { onEvent: (event: string, payload: never) => void; onClose: () => void }

const maxMessageBytes = 512 * 1024 * 1024

/** Connects to the running gateway, with retries for about 5 seconds while it is starting. */
export async function connectToGateway(listener: GatewayLinkListener): Promise<GatewayLink> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await connectOnce(listener)
    } catch (error) {
      if (attempt === 20 || !(error as Error).message.includes("gateway starting")) throw error
      await wait(250)
    }
  }
}

function connectOnce(listener: GatewayLinkListener): Promise<GatewayLink> {
  const running = readRuntimeFile()
  // A killed gateway leaves its runtime file behind, and any program can take its port: that program must not get the
  // token.
  if (!running || !isOwnProcess(running.pid)) throw new Error(gatewayGone)
  const socket = new WebSocket(`ws://127.0.0.1:${running.port}/ws`, { maxPayload: maxMessageBytes })
  const pendingCalls = new Map<string, PromiseWithResolvers<Record<string, unknown>>>()
  let callCount = 0

  const call: GatewayLink["call"] = (method, params) => {
    if (socket.readyState !== socket.OPEN) return Promise.reject(new Error(gatewayGone))
    const id = `acp-${++callCount}`
    const response = Promise.withResolvers<Record<string, unknown>>()
    pendingCalls.set(id, response)
    socket.send(JSON.stringify({ type: "req", id, method, params }))
    return response.promise
  }

  return new Promise((resolve, reject) => {
    socket.on("error", () => {})
    socket.on("close", () => {
      reject(new Error(gatewayGone))
      for (const { reject } of pendingCalls.values()) reject(new Error(gatewayGone))
    })
    socket.on("message", data => {
      const frame = parseFrame(data.toString())
      if (frame?.event === "connect.challenge") {
        const { nonce } = frame.payload as { nonce: string }
        call("connect", connectRequest(running.token, nonce)).then(
          () => {
            // Not for a refused attempt: its end would make the caller open another connection beside the next attempt.
            socket.on("close", listener.onClose)
            resolve({ call })
          },
          error => {
            reject(error)
            socket.close()
          },
        )
      } else if (frame?.type === "event") {
        listener.onEvent(String(frame.event), frame.payload as never)
      } else if (frame?.type === "res") {
        const response = pendingCalls.get(String(frame.id))
        pendingCalls.delete(String(frame.id))
        if (frame.ok) response?.resolve(frame.payload as Record<string, unknown>)
        else response?.reject(Object.assign(new Error(), frame.error))
      }
    })
  })
}

/** Whether the process runs and belongs to this user: no other process can be signalled. */
function isOwnProcess(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}
