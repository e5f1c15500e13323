import { EventEmitter } from "node:events"
import { expect, it } from "vitest"
import type { GatewayEmitter } from "./manager-events.ts"
import type { PendingRequests } from "./pending-requests.ts"
import { receiveFrame } from "./receive-frame.ts"

it.for<[frame: Record<string, unknown>, outcome: unknown]>([
  [
    { type: "res", id: "1", ok: true },
    { type: "res", id: "1", ok: true },
  ],
  [{ type: "res", id: "1", ok: true, payload: 0 }, 0],
  [{ type: "res", id: "1", ok: true, error: { message: "still an error" } }, "still an error"],
  [{ type: "res", id: "1", ok: false }, "Unknown error"],
  [{ type: "res", id: "1", ok: false, error: { code: 5 } }, '{"code":5}'],
  [{ id: 1, result: "old" }, "old"],
  [{ id: 1, error: "old trouble" }, "old trouble"],
])("the response %o settles its call", async ([frame, outcome]) => {
  const pending: PendingRequests = new Map()
  const response = new Promise((resolve, reject) => {
    pending.set("1", { resolve, reject, timeout: undefined })
  }).catch((error: Error) => error.message)
  receiveFrame(new EventEmitter(), pending, frame)
  expect(await response).toEqual(outcome)
  expect(pending.size).toBe(0)
})

it("a response without a pending call is emitted as a message", () => {
  const manager: GatewayEmitter = new EventEmitter()
  const messages: unknown[] = []
  manager.on("message", frame => messages.push(frame))
  const late = { type: "res", id: "2", ok: true }
  receiveFrame(manager, new Map(), late)
  expect(messages).toEqual([late])
})
