import { expect, test, vi } from "vitest"
import { onWaking } from "./watch-sleep.ts"

const sleep = vi.hoisted(() => ({ seconds: 0 }))
vi.mock("node:os", () => ({
  networkInterfaces: () => ({ wifi: [{ address: "192.0.2.1" }] }),
  uptime: () => sleep.seconds,
}))

test.each([
  ["https://acme.example/v1", 1],
  ["http://192.0.2.7:1234/v1", 1],
  [undefined, 1],
  ["http://localhost:1234/v1", 0],
  ["http://[::1]:1234", 0],
  ["http://0.0.0.0:11434", 0],
  ["http://192.0.2.1:11434", 0],
])("after a long sleep, onWaking for %s calls back %d times", (url, times) => {
  vi.useFakeTimers()
  const act = vi.fn()
  const end = onWaking(url, act)
  for (const seconds of [60, 3600, 0]) {
    sleep.seconds += seconds
    vi.advanceTimersByTime(3000)
  }
  expect(act).toHaveBeenCalledTimes(times)
  end()
  vi.useRealTimers()
})
