import { expect, it } from "vitest"
import { ChatHistoryLimiter } from "./chat-history-limiter.ts"

/** A limiter whose calls stay pending until the test settles them. */
function gateway() {
  const calls: PromiseWithResolvers<unknown>[] = []
  const limiter = new ChatHistoryLimiter()
  const ask = (method: string, params: unknown, timeoutMs?: number) =>
    limiter.run(method, params, timeoutMs, () => {
      const call = Promise.withResolvers<unknown>()
      calls.push(call)
      return call.promise
    })
  return { calls, ask, limiter }
}

it("two histories are loaded at a time, the third waits, and other calls don't", async () => {
  const { calls, ask } = gateway()
  const first = ask("chat.history", { key: 1 })
  ask("chat.history", { key: 2 })
  const third = ask("chat.history", { key: 3 })
  ask("chat.send", {})
  expect(calls).toHaveLength(3)
  calls[0]!.resolve("one")
  expect(await first).toBe("one")
  await expect.poll(() => calls.length).toBe(4)
  calls[3]!.resolve("three")
  expect(await third).toBe("three")
})

it("simultaneous requests for one history share the result, even a failure; a later one is sent", async () => {
  const { calls, ask } = gateway()
  const outcome = Promise.allSettled([
    ask("chat.history", { a: 1, b: 2 }),
    ask("chat.history", { b: 2, a: 1 }),
  ])
  ask("chat.history", { a: 1, b: 2 }, 5000)
  expect(calls).toHaveLength(2)
  calls[0]!.reject(new Error("busy"))
  expect((await outcome).map(({ status }) => status)).toEqual(["rejected", "rejected"])
  ask("chat.history", { a: 1, b: 2 })
  await expect.poll(() => calls.length).toBe(3)
})
