import i18next from "i18next"
import { beforeAll, beforeEach, expect, test, vi } from "vitest"
import { createTestStorage } from "../../dev/test-storage.ts"
import { fakeHost } from "./testing/fake-host.ts"

let host: ReturnType<typeof fakeHost>

/** Returns the store of a newly loaded page. */
async function loadPage() {
  vi.resetModules()
  const { useSettingsStore } = await import("./settings.ts")
  return useSettingsStore
}

beforeAll(() => i18next.init({ resources: {} }))

beforeEach(() => {
  vi.stubGlobal("localStorage", createTestStorage())
  host = fakeHost()
  vi.stubGlobal("navigator", { language: "zh-TW" })
  host.responses["settings.getAll"] = {
    theme: "dark",
    language: "ru_RU",
    gatewayToken: "secret",
    sidebarCollapsed: false,
    proxyServer: "http://host",
    proxyAllServer: { damaged: true },
    chatWorkspacePath: "/a/",
    recentWorkspacePaths: ["/a"],
    workspaceLabels: {},
  }
})

test("the first start takes over the main process's settings, except for the gateway's token", async () => {
  const store = await loadPage()
  expect(store.getState()).toMatchObject({ language: "zh", theme: "system" })
  await store.getState().init()
  expect(store.getState()).toMatchObject({ theme: "dark", language: "ru", chatWorkspacePath: "/a" })
  expect(store.getState().proxyAllServer).toBe("")
  expect(store.getState()).not.toHaveProperty("gatewayToken")
  await expect.poll(() => host.sent("settings.set")).toEqual([{ key: "chatWorkspacePath", value: "/a" }])
})

test("the collapsed sidebar survives a reload, and the proxy comes from the main process", async () => {
  const before = await loadPage()
  before.getState().setSidebarCollapsed(true)
  before.getState().setProxyServer("http://unsaved")
  const store = await loadPage()
  await store.getState().init()
  expect(store.getState()).toMatchObject({ sidebarCollapsed: true, proxyServer: "http://host" })
})

test("settings in local storage apply before the main process responds, and contain no secrets", async () => {
  const state = { theme: "dark", sidebarWidth: 9000, gatewayToken: "secret" }
  localStorage.setItem("tessro-settings", JSON.stringify({ state, version: 0 }))
  const store = await loadPage()
  expect(store.getState()).toMatchObject({ theme: "dark", sidebarWidth: 420, updateChannel: "stable" })
  store.getState().setSidebarWidth(300.5)
  expect(store.getState().sidebarWidth).toBe(301)
  store.getState().setProxyServer("http://me:secret@proxy")
  expect(localStorage.getItem("tessro-settings")).not.toContain("secret")
})

test("an invalid stored language is replaced by the system's", async () => {
  localStorage.setItem("tessro-settings", JSON.stringify({ state: { language: 5 }, version: 0 }))
  host.responses["settings.getAll"] = { language: ["ru"], theme: "dark" }
  const store = await loadPage()
  expect(store.getState().language).toBe("zh")
  await store.getState().init()
  expect(store.getState()).toMatchObject({ language: "zh", theme: "dark" })
})

test("without the main process the page keeps its own settings", async () => {
  vi.stubGlobal("window", { localStorage })
  const store = await loadPage()
  store.getState().setTheme("dark")
  await store.getState().init()
  expect(store.getState().theme).toBe("dark")
  store.setState({ chatWorkspacePath: "/x" })
  await expect(store.getState().removeWorkspace("/x")).rejects.toThrow("unavailable")
})

test("a setting that can't be saved is reported to the user", async () => {
  host.responses["settings.set"] = new Error("The disk is full")
  const store = await loadPage()
  const { toast } = await import("sonner")
  const shown = vi.spyOn(toast, "error")
  store.getState().setTheme("light")
  await expect.poll(() => shown.mock.calls).toHaveLength(1)
  expect(store.getState().theme).toBe("light")
})

test("a selected workspace becomes the first recent one", async () => {
  const store = await loadPage()
  store.getState().setLanguage("fr")
  store.getState().setChatWorkspacePath("/b/")
  const recent = ["/b", "~/.brantlix/workspace"]
  expect(store.getState()).toMatchObject({ chatWorkspacePath: "/b", recentWorkspacePaths: recent })
  await expect
    .poll(() => host.sent("settings.set"))
    .toEqual([
      { key: "language", value: "en" },
      { key: "chatWorkspacePath", value: "/b" },
      { key: "recentWorkspacePaths", value: recent },
    ])
})
