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

it("two histories are read at once, the third waits; other calls do not", async () => {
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

it("the same question shares one answer, a failure too, and is asked again afterwards", async () => {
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
