import { beforeEach, expect, test, vi } from "vitest"
import type { HostRequest, HostResponse } from "../../../common/host-api.ts"
import { hostApi } from "./host-api.ts"

const hostInvoke = vi.fn<(request: HostRequest) => Promise<HostResponse>>()

beforeEach(() => {
  vi.stubGlobal("window", { tessro: { hostInvoke } })
  hostInvoke.mockReset().mockImplementation(async ({ id }) => ({ id, ok: true }))
})

const binding = { channelType: "signal", accountId: "a", agentId: "main" }

/** Without an expected payload, the request must not have the key `payload` at all. */
const calls: [call: () => Promise<unknown>, action: string, payload?: unknown][] = [
  [() => hostApi.gateway.status(), "gateway.status"],
  [() => hostApi.gateway.restart(), "gateway.restart"],
  [() => hostApi.gateway.restart(""), "gateway.restart"],
  [() => hostApi.gateway.restart("manual"), "gateway.restart", { reason: "manual" }],
  [() => hostApi.gateway.health(), "gateway.health", { probe: false }],
  [() => hostApi.gateway.health(true), "gateway.health", { probe: true }],
  [() => hostApi.gateway.controlUi("dreams"), "gateway.controlUi", { view: "dreams" }],
  [() => hostApi.gateway.rpc("agents.list"), "gateway.rpc", { method: "agents.list" }],
  [() => hostApi.gateway.rpc("m", [1], 5), "gateway.rpc", { method: "m", params: [1], timeoutMs: 5 }],
  [() => hostApi.shell.openExternal("https://a.b"), "shell.openExternal", { url: "https://a.b" }],
  [() => hostApi.shell.openPath("/a"), "shell.openPath", { path: "/a" }],
  [() => hostApi.webBrowser.navigate("file:///a"), "webBrowser.navigate", { url: "file:///a" }],
  [
    () => hostApi.window.syncTrafficLightPosition(true),
    "window.syncTrafficLightPosition",
    { sidebarCollapsed: true },
  ],
  [() => hostApi.updates.setChannel("beta"), "updates.setChannel", { channel: "beta" }],
  [() => hostApi.updates.setAutoDownload(false), "updates.setAutoDownload", { enable: false }],
  [() => hostApi.settings.get("theme"), "settings.get", { key: "theme" }],
  [() => hostApi.settings.set("theme", "dark"), "settings.set", { key: "theme", value: "dark" }],
  [() => hostApi.settings.setMany({ theme: "dark" }), "settings.setMany", { patch: { theme: "dark" } }],
  [() => hostApi.logs.recent(), "logs.recent", { tailLines: 100 }],
  [() => hostApi.logs.readFile("/a.log"), "logs.readFile", { path: "/a.log" }],
  [() => hostApi.channels.accounts(), "channels.accounts"],
  [() => hostApi.channels.formValues("signal"), "channels.formValues", { channelType: "signal" }],
  [
    () => hostApi.channels.deleteConfig("signal", "a"),
    "channels.deleteConfig",
    { channelType: "signal", accountId: "a" },
  ],
  [
    () => hostApi.channels.validateCredentials("signal", { token: "t" }),
    "channels.validateCredentials",
    { channelType: "signal", config: { token: "t" } },
  ],
  [() => hostApi.channels.saveBinding(binding), "channels.bindingSave", binding],
  [() => hostApi.channels.deleteBinding(binding), "channels.bindingDelete", binding],
  [() => hostApi.channels.startLogin("whatsapp"), "channels.startLogin", { channelType: "whatsapp" }],
  [
    () => hostApi.channels.cancelLogin("whatsapp", { accountId: "a" }),
    "channels.cancelLogin",
    { channelType: "whatsapp", accountId: "a" },
  ],
  [() => hostApi.agents.update("a", { name: "b" }), "agents.update", { id: "a", name: "b" }],
  [() => hostApi.agents.updateModel("a", null), "agents.updateModel", { id: "a", modelRef: null }],
  [() => hostApi.agents.delete("a"), "agents.delete", { id: "a" }],
  [() => hostApi.agents.assignChannel("a", "c"), "agents.assignChannel", { id: "a", channelType: "c" }],
  [() => hostApi.providers.get("a"), "providers.get", { providerId: "a" }],
  [() => hostApi.providers.getAccount("a"), "providers.getAccount", { accountId: "a" }],
  [() => hostApi.providers.setApiKey("a", "k"), "providers.setApiKey", { providerId: "a", apiKey: "k" }],
  [
    () => hostApi.providers.updateAccount("a", { label: "b" }),
    "providers.updateAccount",
    { accountId: "a", updates: { label: "b" } },
  ],
  [() => hostApi.files.readText("/a"), "files.readText", { path: "/a" }],
  [
    () => hostApi.files.readBinary("/a", { maxBytes: 1 }),
    "files.readBinary",
    { path: "/a", opts: { maxBytes: 1 } },
  ],
  [() => hostApi.files.writeText("/a", ""), "files.writeText", { path: "/a", content: "" }],
  [() => hostApi.files.listTree("/a"), "files.listTree", { path: "/a" }],
  [() => hostApi.knowledge.read("a.md"), "knowledge.read", { relPath: "a.md" }],
  [() => hostApi.knowledge.search("a"), "knowledge.search", { query: "a" }],
  [() => hostApi.sessions.delete("a"), "sessions.delete", { id: "a" }],
  [() => hostApi.sessions.rename("a", "b"), "sessions.rename", { id: "a", title: "b" }],
  [() => hostApi.cron.update("a", { name: "b" }), "cron.update", { id: "a", input: { name: "b" } }],
  [() => hostApi.cron.toggle("a", false), "cron.toggle", { id: "a", enabled: false }],
  [() => hostApi.skills.getConfig("a"), "skills.getConfig", { skillKey: "a" }],
  [() => hostApi.skills.updateConfigs([]), "skills.updateConfigs", { updates: [] }],
  [() => hostApi.usage.recentTokenHistory(7), "usage.recentTokenHistory", { limit: 7 }],
]

test.each(calls)("%s sends the request that the main process expects", async (call, action, ...payload) => {
  await call()
  const [module, name] = action.split(".")
  const request = { id: expect.any(String), module, action: name }
  expect(hostInvoke.mock.lastCall).toStrictEqual([
    payload.length ? { ...request, payload: payload[0] } : request,
  ])
})

test("the doctor's result has the requested mode", async () => {
  hostInvoke.mockResolvedValue({ id: "1", ok: true, data: { mode: "diagnose", success: true } })
  await expect(hostApi.app.brantlixDoctor("fix")).resolves.toEqual({ mode: "fix", success: true })
})

test("simultaneous calls get different ids", async () => {
  await Promise.all([hostApi.gateway.status(), hostApi.gateway.status()])
  const [first, second] = hostInvoke.mock.calls.map(([request]) => request.id)
  expect(first).not.toBe(second)
})

test("a rejected call throws the main process's message, or else names the action", async () => {
  const error = { code: "INTERNAL", message: "The disk is full" } as const
  hostInvoke.mockResolvedValueOnce({ id: "1", ok: false, error })
  await expect(hostApi.files.writeText("/a", "")).rejects.toThrow("The disk is full")
  hostInvoke.mockResolvedValueOnce({ id: "1", ok: false, error: { ...error, message: "" } })
  await expect(hostApi.files.writeText("/a", "")).rejects.toThrow("Host request failed: files.writeText")
})

test("every call fails without the preload bridge", async () => {
  vi.stubGlobal("window", {})
  await expect(hostApi.gateway.status()).rejects.toThrow("Host invoke bridge is unavailable")
})

test("a group of actions isn't mistaken for a promise when it is awaited", async () => {
  expect(await hostApi.gateway).toBe(hostApi.gateway)
  expect(hostInvoke).not.toHaveBeenCalled()
})
