import { afterEach, expect, test, vi } from "vitest"
import { type LoadOptions, mergeLoads } from "./merge-loads.ts"
import { throttle } from "./throttle.ts"

afterEach(() => {
  vi.useRealTimers()
})

test("requests during a load are merged into one further load with all their options", async () => {
  const loads: { wish: LoadOptions; end: () => void }[] = []
  const load = mergeLoads(wish => new Promise(end => loads.push({ wish, end })))
  const first = load({ configOnly: true })
  const others = [load({ configOnly: true }), load({ probe: true }), load({ configOnly: true })]
  loads[0]!.end()
  await first
  await expect.poll(() => loads).toHaveLength(2)
  expect(loads[1]!.wish).toEqual({ probe: true, configOnly: false })
  loads[1]!.end()
  await Promise.all(others)
  expect(loads).toHaveLength(2)
})

test("a burst of events triggers one call immediately and one in each interval", async () => {
  vi.useFakeTimers()
  const act = vi.fn()
  const events = throttle(act, 2000)
  for (let event = 0; event < 50; event++) events.trigger()
  expect(act).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(2000)
  events.trigger()
  expect(act).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(act).toHaveBeenCalledTimes(3)
})
