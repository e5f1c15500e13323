import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { fakeHost } from "./testing/fake-host.ts"

let host: ReturnType<typeof fakeHost>
let store: typeof import("./updates.ts")["useUpdatesStore"]

beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  host = fakeHost()
  host.responses["updates.version"] = "1.4.0"
  host.responses["updates.status"] = { status: "idle" }
  host.responses["updates.check"] = { success: true, status: { status: "not-available" } }
  store = (await import("./updates.ts")).useUpdatesStore
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([true, false])(
  "updates are checked shortly after the start only if the setting is on: %s",
  async autoCheckUpdate => {
    const { useSettingsStore } = await import("./settings.ts")
    vi.spyOn(useSettingsStore, "getState").mockReturnValue({
      ...useSettingsStore.getState(),
      autoCheckUpdate,
    })
    await Promise.all([store.getState().init(), store.getState().init()])
    expect([host.sent("updates.version").length, host.listenerCount("update:status-changed")]).toEqual([1, 1])
    await vi.advanceTimersByTimeAsync(9900)
    expect(host.sent("updates.check")).toHaveLength(0)
    await vi.advanceTimersByTimeAsync(200)
    expect(host.sent("updates.check")).toHaveLength(autoCheckUpdate ? 1 : 0)
  },
)

test("a failed automatic check shows no error, a failed manual one does", async () => {
  const failed = { status: "error", error: "no network" }
  host.responses["updates.status"] = failed
  host.responses["updates.check"] = async () => {
    host.emit("update:status-changed", failed)
    expect(store.getState().status).not.toBe("error")
    return { success: false, error: "no network", status: failed }
  }
  await store.getState().init()
  await vi.advanceTimersByTimeAsync(10_100)
  expect(host.sent("updates.check")).toHaveLength(1)
  expect(store.getState()).toMatchObject({ status: "idle", error: null })
  host.responses["updates.check"] = { success: false, error: "no network", status: failed }
  await store.getState().checkForUpdates()
  expect(store.getState()).toMatchObject(failed)
})

test.each([5000, 12_000])(
  "a manual check right after the start reports its failure, even after %i ms",
  async duration => {
    await store.getState().init()
    const error = "no network"
    host.responses["updates.check"] = async () => {
      await new Promise(resolve => setTimeout(resolve, duration))
      return { success: false, error, status: { status: "error", error } }
    }
    store.getState().checkForUpdates()
    await vi.advanceTimersByTimeAsync(30_000)
    expect(store.getState()).toMatchObject({ status: "error", error })
  },
)

test("a failed download is reported, and the version is still offered", async () => {
  const { toast } = await import("sonner")
  const showError = vi.spyOn(toast, "error")
  await store.getState().init()
  host.responses["updates.download"] = async () => {
    host.emit("update:status-changed", { status: "available", info: { version: "1.5.0" } })
    return { success: false, error: "broke off" }
  }
  await store.getState().downloadUpdate()
  expect(store.getState()).toMatchObject({ status: "available", updateInfo: { version: "1.5.0" } })
  expect(showError).toHaveBeenCalledWith("broke off")
  host.responses["updates.download"] = new Error("gone")
  await store.getState().downloadUpdate()
  expect(store.getState().status).toBe("error")
})

const noResult = "Update check completed without a result. This usually means the app is running in dev mode."

test.each([
  [{ success: true, status: { status: "not-available", error: "" } }, "not-available", null],
  [{ success: false, error: "x", status: { status: "error", error: "no network" } }, "error", "no network"],
  [{ success: true }, "error", noResult],
  [new Error("gone"), "error", "Error: gone"],
  [() => new Promise(() => {}), "error", "Error: Update check timed out"],
])("the response %j to an update check sets the status and the error", async (answer, status, error) => {
  host.responses["updates.check"] = answer
  const check = store.getState().checkForUpdates()
  await vi.advanceTimersByTimeAsync(30_000)
  await check
  expect(store.getState()).toMatchObject({ status, error })
})

test("events update a download's status, even before its request is answered", async () => {
  await store.getState().init()
  host.responses["updates.download"] = async () => {
    host.emit("update:status-changed", { status: "downloaded", info: { version: "1.5.0" } })
    return { success: true }
  }
  await store.getState().downloadUpdate()
  expect(store.getState()).toMatchObject({ status: "downloaded", updateInfo: { version: "1.5.0" } })
  host.emit("update:auto-install-countdown", { seconds: 0 })
  expect(store.getState().autoInstallCountdown).toBe(0)
  host.emit("update:auto-install-countdown", { seconds: -1, cancelled: true })
  expect(store.getState().autoInstallCountdown).toBeNull()
  host.responses["updates.install"] = { success: false, error: "busy" }
  await store.getState().installUpdate()
  expect(store.getState()).toMatchObject({ status: "error", error: "busy" })
})
