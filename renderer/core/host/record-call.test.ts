import { beforeEach, expect, test, vi } from "vitest"
import { createTestStorage } from "../../dev/test-storage.ts"
import { fakeHost } from "../stores/testing/fake-host.ts"
import { clearUiTelemetry, useUiTelemetry } from "../ui-telemetry.ts"
import { hostApi } from "./host-api.ts"
import { setDiagnosticMode } from "./record-call.ts"

vi.stubGlobal("localStorage", createTestStorage())
const host = fakeHost()
beforeEach(clearUiTelemetry)

const recorded = () => useUiTelemetry.getState().entries.map(({ event, payload }) => [event, payload])
const durationMs = expect.any(Number)

test("records a call's name and duration, and in diagnostic mode the gateway method and error", async () => {
  host.responses["gateway.rpc"] = new Error("No such secret")
  const callGateway = () => hostApi.gateway.rpc("secrets.get", { name: "secret" }).catch(() => {})
  await callGateway()
  await hostApi.settings.set("proxyServer", "secret")
  await hostApi.diagnostics.recordAcpTrace({ event: "e" })
  expect(recorded()).toStrictEqual([
    ["gateway.rpc_error", { durationMs }],
    ["settings.set", { durationMs }],
  ])
  setDiagnosticMode(true)
  await callGateway()
  expect(recorded().at(-1)).toEqual([
    "gateway.rpc_error",
    { durationMs, method: "secrets.get", error: "No such secret" },
  ])
})

test("only the newest 200 calls are stored", async () => {
  for (let call = 0; call < 250; call++) await hostApi.gateway.status()
  const { entries } = useUiTelemetry.getState()
  expect([entries.length, entries[0]!.count, entries.at(-1)!.count]).toEqual([200, 51, 250])
})
