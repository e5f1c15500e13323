import { afterEach, expect, test, vi } from "vitest"
import { startPage } from "./startup.ts"
import { useGatewayStore } from "./stores/gateway.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { fakeHost } from "./stores/testing/fake-host.ts"

const host = fakeHost()
host.responses["updates.status"] = { status: "idle" }
const location = { hash: "" }
vi.stubGlobal("location", location)
vi.useFakeTimers()

let end: () => void
afterEach(() => end())

test("the gateway's status is requested until the first response", async () => {
  const logError = vi.spyOn(console, "error").mockImplementation(() => {})
  host.responses["gateway.status"] = new Error("not yet")
  end = startPage()
  await vi.advanceTimersByTimeAsync(2900)
  expect(logError).toHaveBeenCalledTimes(1)
  expect(useGatewayStore.getState().isInitialized).toBe(false)

  host.responses["gateway.status"] = { state: "running", port: 18789 }
  await vi.advanceTimersByTimeAsync(200)
  expect(useGatewayStore.getState().status.state).toBe("running")
  const requestCount = host.sent("gateway.status").length
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.sent("gateway.status")).toHaveLength(requestCount)
})

test("a menu item opens its page, and an unknown page is ignored with a warning", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  useSettingsStore.setState({ setupComplete: true })
  end = startPage()
  host.emit("navigate", "/settings")
  host.emit("navigate", "/no-such-page")
  expect(location.hash).toBe("/settings")
  expect(warn).toHaveBeenCalledTimes(1)
})
