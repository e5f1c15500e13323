import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import type { SettingsKey } from "../../../common/host/settings.ts"
import { readLaunchSwitches } from "../../core/startup/launch-switches.ts"
import { Parts } from "../../feature.ts"

async function startService() {
  vi.resetModules()
  const { app } = await import("../../../shell/fake-shell.ts")
  app.setPath("userData", mkdtempSync(join(tmpdir(), "settings-module-")))
  const { createSettingsHostService } = await import("./settings.ts")
  const calls: unknown[][] = []
  const parts = new Parts(readLaunchSwitches({}))
  parts.features = ["first", "second"].map(name => ({
    name,
    settingsChanged(changed, { theme }) {
      calls.push([name, changed, theme])
      if (theme === "light") throw new Error(`${name} can't`)
    },
  }))
  const settings = createSettingsHostService(parts)
  return { settings, calls }
}

test("an invalid change is rejected before anything is stored", async () => {
  const { settings, calls } = await startService()
  const before = await settings.getAll()
  const unknownKey = "sidebarWidth" as SettingsKey
  await expect(settings.get({ key: unknownKey })).rejects.toThrow("Invalid settings key")
  await expect(settings.set({ key: unknownKey, value: 1 })).rejects.toThrow("Invalid settings key")
  await expect(settings.set({ key: "toString" as SettingsKey, value: 1 })).rejects.toThrow(
    "Invalid settings key",
  )
  for (const [patch, message] of [
    [[], "Invalid settings patch"],
    [{ theme: "dark", sidebarWidth: 1 }, "Invalid settings key"],
    [{ theme: "dark", proxyServer: "ftp://a" }, "Invalid proxy URL"],
  ] as const) {
    await expect(settings.setMany({ patch: patch as object })).rejects.toThrow(message)
  }
  expect(await settings.getAll()).toEqual(before)
  expect(calls).toEqual([])
})

test("every feature is notified of the changed settings, as they are stored", async () => {
  const { settings, calls } = await startService()
  await settings.setMany({ patch: { proxyServer: "a:1", theme: "dark" } })
  const changed = { proxyServer: "http://a:1", theme: "dark" }
  expect(calls).toEqual([
    ["first", changed, "dark"],
    ["second", changed, "dark"],
  ])
  calls.length = 0
  await settings.set({ key: "proxyServer", value: "127.0.0.1:7890" })
  expect(calls[0]).toEqual(["first", { proxyServer: "127.0.0.1:7890" }, "dark"])
  calls.length = 0
  const { settings: all } = await settings.reset()
  expect(all.theme).toBe("system")
  expect(calls[0]).toEqual(["first", all, "system"])
  calls.length = 0
  await expect(settings.set({ key: "theme", value: "light" })).rejects.toThrow("first can't")
  expect(calls).toHaveLength(2)
})
