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

test("a call leaves its name and duration, and diagnostic mode adds what the gateway was asked for", async () => {
  host.answers["gateway.rpc"] = new Error("No such secret")
  const ask = () => hostApi.gateway.rpc("secrets.get", { name: "secret" }).catch(() => {})
  await ask()
  await hostApi.settings.set("proxyServer", "secret")
  await hostApi.diagnostics.recordAcpTrace({ event: "e" })
  expect(recorded()).toStrictEqual([
    ["gateway.rpc_error", { durationMs }],
    ["settings.set", { durationMs }],
  ])
  setDiagnosticMode(true)
  await ask()
  expect(recorded().at(-1)).toEqual([
    "gateway.rpc_error",
    { durationMs, method: "secrets.get", error: "No such secret" },
  ])
})

test("the newest 200 calls are kept", async () => {
  for (let call = 0; call < 250; call++) await hostApi.gateway.status()
  const { entries } = useUiTelemetry.getState()
  expect([entries.length, entries[0]!.count, entries.at(-1)!.count]).toEqual([200, 51, 250])
})
