import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { gatewayFailure } from "../gateway-state.ts"
import { fakeHost } from "./testing/fake-host.ts"

let host: ReturnType<typeof fakeHost>
let store: typeof import("./gateway.ts")["useGatewayStore"]

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  vi.spyOn(console, "error").mockImplementation(() => {})
  vi.spyOn(console, "info").mockImplementation(() => {})
  host = fakeHost()
  store = (await import("./gateway.ts")).useGatewayStore
})
afterEach(() => {
  vi.useRealTimers()
})

const running = { state: "running", port: 18789, gatewayReady: true }
const state = () => store.getState().status.state

test("init can be retried after a failure, and subscribes to events only once", async () => {
  host.responses["gateway.status"] = new Error("not yet")
  await store.getState().init()
  expect(store.getState()).toMatchObject({ isInitialized: false, lastError: "Error: not yet" })

  host.responses["gateway.status"] = running
  await Promise.all([store.getState().init(), store.getState().init()])
  await store.getState().init()
  expect(store.getState()).toMatchObject({ isInitialized: true, status: running })
  expect(host.listenerCount("gateway:status-changed")).toBe(1)
  host.emit("gateway:status-changed", { state: "reconnecting", port: 18789 })
  expect(state()).toBe("reconnecting")
  host.emit("gateway:error", { message: "" })
  expect(store.getState().lastError).toBe("Gateway error")
})

test("the error that keeps the gateway from starting is available until it runs", async () => {
  host.responses["gateway.status"] = { state: "stopped", port: 18789 }
  await store.getState().init()
  host.emit("gateway:error", "Error: the disk is full")
  expect(gatewayFailure(store.getState())).toBe("the disk is full")
  host.emit("gateway:status-changed", running)
  host.emit("gateway:status-changed", { state: "stopped", port: 18789 })
  expect(gatewayFailure(store.getState())).toBeUndefined()
})

test("a missed status event is made up for by polling", async () => {
  host.responses["gateway.status"] = running
  await store.getState().init()
  host.responses["gateway.status"] = { state: "stopped", port: 18789 }
  await vi.advanceTimersByTimeAsync(30_000)
  expect(state()).toBe("stopped")
  expect(console.info).toHaveBeenCalledWith("[gateway-store] reconciled stale state: running → stopped")
})

test("a restart without a status event doesn't leave the status at starting", async () => {
  host.responses["gateway.restart"] = { success: true }
  host.responses["gateway.status"] = running
  const restart = store.getState().restart()
  expect(state()).toBe("starting")
  await restart
  expect(state()).toBe("running")
  expect(host.sent("gateway.restart")).toEqual([{ reason: "renderer_gateway_store_restart" }])
})

test.each([
  [new Error("no port"), { error: "Error: no port", lastError: "Error: no port" }],
  [{ success: false }, { error: undefined, lastError: "Failed to start Gateway" }],
])("a start that fails with %j sets the error status", async (answer, { error, lastError }) => {
  host.responses["gateway.start"] = answer
  await store.getState().start()
  expect(store.getState()).toMatchObject({ status: { state: "error", error }, lastError })
})

test("a failed stop leaves the status unchanged", async () => {
  store.getState().setStatus({ state: "running", port: 18789 })
  host.responses["gateway.stop"] = new Error("busy")
  await store.getState().stop()
  expect(store.getState()).toMatchObject({ status: { state: "running" }, lastError: "Error: busy" })
})
