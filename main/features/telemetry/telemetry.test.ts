import { beforeEach, expect, it, onTestFinished, vi } from "vitest"
import { type ReceivedRequest, startHttpService } from "../../../gateway/testing/services/http-service.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"

const home = temporaryHome()

beforeEach(() => {
  vi.stubEnv("TESSRO_ANALYTICS_URL", undefined)
  vi.stubEnv("TESSRO_ANALYTICS_KEY", undefined)
})

/** Starts telemetry as a new process does, with modules that have lost their state. */
async function start(settings: object = {}) {
  vi.resetModules()
  const { app } = await import("#shell")
  app.setPath("userData", home.path("data"))
  const store = await import("../../core/settings/settings-store.ts")
  await store.setSettingsPatch(settings)
  const { telemetry } = await import("./index.ts")
  await telemetry.start!({ switches: { testMode: false } } as never)
  return store.getAllSettings()
}

async function startService(respond: () => object | Promise<object> = () => ({})) {
  const received: ReceivedRequest[] = []
  const service = await startHttpService(request => {
    received.push(request)
    return respond() as never
  })
  onTestFinished(service.close)
  vi.stubEnv("TESSRO_ANALYTICS_URL", `${service.url}/capture`)
  vi.stubEnv("TESSRO_ANALYTICS_KEY", "project")
  return received
}

it("sends two events at the first start and one at the next", async () => {
  const received = await startService()
  const { machineId } = await start()
  const properties = {
    $app_version: "0.0.0-test",
    $os: process.platform,
    os_tag: process.platform,
    arch: process.arch,
  }
  const request = (event: string) => ({
    path: "/capture",
    method: "POST",
    body: { api_key: "project", event, distinct_id: machineId, properties, timestamp: expect.any(String) },
  })
  const sent = () => received.map(({ headers: _, ...rest }) => rest)
  const first = [request("app_installed"), request("app_opened")]
  await expect.poll(sent).toHaveLength(2)
  expect(sent()).toEqual(expect.arrayContaining(first))
  expect(machineId).toMatch(/^[0-9a-f-]{36,64}$/)

  expect((await start()).machineId).toBe(machineId)
  await expect.poll(() => sent().slice(2)).toEqual([request("app_opened")])
})

it("the start doesn't wait for the telemetry service", async () => {
  const received = await startService(() => new Promise(() => {}))
  await start()
  await expect.poll(() => received).toHaveLength(2)
})

it.each([
  { name: "without a URL and a key", settings: {}, hasService: false },
  { name: "if the user has disabled telemetry", settings: { telemetryEnabled: false }, hasService: true },
])("sends nothing $name", async ({ settings, hasService }) => {
  const received = hasService ? await startService() : []
  const fetched = vi.spyOn(globalThis, "fetch")
  onTestFinished(() => fetched.mockRestore())
  expect(await start(settings)).toMatchObject({ machineId: "", hasReportedInstall: false })
  const { captureTelemetryEvent } = await import("./telemetry.ts")
  captureTelemetryEvent("gateway_restart_executed")
  expect(fetched).not.toHaveBeenCalled()
  expect(received).toEqual([])
})
