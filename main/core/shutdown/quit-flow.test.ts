import { beforeEach, expect, test, vi } from "vitest"
import { cancellableEvent } from "../../../shell/cancellable-event.ts"
import { createQuitFlow } from "./quit-flow.ts"
import { stopEverything } from "./stop-everything.ts"

beforeEach(() => {
  for (const level of ["debug", "warn"] as const) vi.spyOn(console, level).mockReset().mockReturnValue()
})

test("everything is stopped once before the application ends, however often the user quits", async () => {
  const cleanup = Promise.withResolvers<void>()
  const stop = vi.fn(() => cleanup.promise)
  const requests: boolean[] = []
  const request = () => {
    const event = cancellableEvent()
    const handled = beforeQuit(event)
    requests.push(!event.defaultPrevented)
    return handled
  }
  const beforeQuit = createQuitFlow(stop, () => void request())
  const first = request()
  await request()
  cleanup.resolve()
  await first
  expect(stop).toHaveBeenCalledOnce()
  expect(requests).toEqual([false, false, true])
})

test("only tasks that fail to stop, or hang, are stopped by force", async () => {
  const forced: string[] = []
  const task = (name: string, stop: () => Promise<void>) => ({
    name,
    stop,
    forceStop: async () => void forced.push(name),
  })
  const tasks = [
    task("orderly", async () => {}),
    task("failing", () => Promise.reject(new Error("no answer"))),
    task("hanging", () => new Promise(() => {})),
  ]
  await stopEverything(tasks, { orderly: 20, forced: 5000 })
  expect(forced).toEqual(["failing", "hanging"])
  expect(vi.mocked(console.warn).mock.calls.flat().join("\n")).toMatch(
    /failing error during quit: no answer[\s\S]+Gateway shutdown timed out during app quit/,
  )
})

test("a forced stop that hangs doesn't block the quit", async () => {
  const never = () => new Promise<void>(() => {})
  await stopEverything([{ name: "hanging", stop: never, forceStop: never }], { orderly: 1, forced: 1 })
})
