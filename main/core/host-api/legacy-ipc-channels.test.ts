import { expect, it, vi } from "vitest"
import { ipcMain, shell } from "../../../shell/fake-shell.ts"
import { createHostCaller } from "./call-host.ts"
import { HostApiRegistry } from "./host-registry.ts"
import { registerLegacyChannels } from "./legacy-ipc-channels.ts"

it("legacy channels return the host modules' results in the form that old pages expect", async () => {
  vi.spyOn(console, "warn").mockReturnValue()
  const calls: unknown[] = []
  const status = { status: "error" as const, error: "no route" }
  const registry = new HostApiRegistry()
  registry.registerCoreServices({
    settings: {
      async setMany({ patch }) {
        calls.push(patch)
        return { success: true, settings: {} as never }
      },
    },
    window: { syncTrafficLightPosition: ({ sidebarCollapsed }) => void calls.push(sidebarCollapsed) },
    updates: { check: () => ({ success: false, error: "no route", status }) },
  })
  registerLegacyChannels(createHostCaller(registry))

  expect(await ipcMain.invoke("settings:setMany", { theme: "dark" })).toEqual({ success: true })
  await ipcMain.invoke("window:syncTrafficLightPosition", "true")
  await ipcMain.invoke("window:syncTrafficLightPosition", true)
  expect(calls).toEqual([{ theme: "dark" }, true])
  expect(await ipcMain.invoke("update:check")).toEqual({ success: false, error: "Error: no route", status })

  vi.spyOn(shell, "openExternal").mockRejectedValue(new Error("no browser"))
  expect(await ipcMain.invoke("shell:openExternal", "https://tessro.example")).toBeUndefined()
})
