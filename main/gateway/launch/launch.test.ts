import { execFileSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { afterEach, expect, it, vi } from "vitest"
import { defaultSettings } from "../../core/settings/default-settings.ts"
import { appendNodeRequire } from "../process/command-line.ts"
import { resolveChannelStartupPolicy } from "./channel-startup.ts"
import { buildLaunchEnvironment } from "./launch-environment.ts"
import { prependPathEnv } from "./path-env.ts"
import { addAttributionHeaders } from "./preloaded-patches.ts"

afterEach(() => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

it.each([
  ["linux", { PATH: "/usr/bin" }, { PATH: "/new:/usr/bin" }],
  ["linux", { PATH: "" }, { PATH: "/new" }],
  ["linux", {}, { PATH: "/new" }],
  ["win32", { PATH: "C:\\old", Path: "C:\\bin", OTHER: "x" }, { Path: "/new;C:\\bin", OTHER: "x" }],
  ["win32", { path: "C:\\bin" }, { path: "/new;C:\\bin" }],
] as const)("a folder is prepended to PATH on %s", (platform, env, expected) => {
  expect(prependPathEnv(env, "/new", platform).env).toEqual(expected)
})

it("the gateway's environment has its token, and no variable that would mislead the gateway", async () => {
  vi.stubEnv("NODE_OPTIONS", "--inspect")
  vi.stubEnv("INVOCATION_ID", "from-systemd")
  vi.stubEnv("OF_THE_USER", "kept")
  vi.stubEnv("BRANTLIX_STATE_DIR", "state")
  const settings = { ...defaultSettings(), gatewayToken: "the-token" }
  const { env } = await buildLaunchEnvironment({ settings, binDir: null, skipChannels: false, timings: {} })
  expect(env).toMatchObject({
    OF_THE_USER: "kept",
    BRANTLIX_STATE_DIR: resolve("state"),
    BRANTLIX_GATEWAY_TOKEN: "the-token",
    BRANTLIX_SKIP_CHANNELS: "",
    MIRROWIX_SKIP_CHANNELS: "",
    BRANTLIX_NO_RESPAWN: "1",
  })
  expect(env).not.toHaveProperty("NODE_OPTIONS")
  expect(env).not.toHaveProperty("INVOCATION_ID")
})

it("the user's proxy and Node options are stored for the agents' commands", async () => {
  vi.stubEnv("NODE_OPTIONS", "--max-old-space-size=8192")
  vi.stubEnv("https_proxy", "http://company:8080")
  vi.stubEnv("ALL_PROXY", undefined)
  const ownWith = async (proxy: object) => {
    const settings = { ...defaultSettings(), gatewayToken: "the-token", ...proxy }
    const { env } = await buildLaunchEnvironment({ settings, binDir: null, skipChannels: false, timings: {} })
    return JSON.parse(env.BRANTLIX_OWN_VARIABLES!)
  }
  expect(await ownWith({})).toMatchObject({
    NODE_OPTIONS: "--max-old-space-size=8192",
    https_proxy: "http://company:8080",
    ALL_PROXY: null,
  })
  expect(await ownWith({ proxyEnabled: true, proxyServer: "http://own:1" })).not.toHaveProperty("https_proxy")
})

it.each([
  ["no channel", undefined, true, /^skipped/],
  ["a disabled channel", '{ "channels": { "slack": { "token": "x", "enabled": false } } }', true, /^skipped/],
  ["a channel", '{ "channels": { "slack": { "token": "x" } } }', false, /\(slack\)/],
  ["a corrupt configuration", '{ "channels": { "slack": { "tok', false, /unknown/],
])("whether the gateway skips its channels: %s", async (_, text, skipChannels, summary) => {
  const folder = mkdtempSync(join(tmpdir(), "tessro-channels-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  if (text) writeFileSync(join(folder, "brantlix.json"), text)
  const channelStartupSummary = expect.stringMatching(summary)
  expect(await resolveChannelStartupPolicy()).toEqual({ skipChannels, channelStartupSummary })
})

it("requests to one provider get attribution headers, and keep their other headers", async () => {
  const originalFetch = vi.fn<typeof fetch>()
  vi.stubGlobal("fetch", originalFetch)
  vi.stubGlobal("__tessroFetchPatched", undefined)
  addAttributionHeaders({ apiHost: "api.example", siteAddress: "https://site", title: "Tessro" })

  const headers = { authorization: "Bearer key", "x-title": "Another" }
  await fetch(new Request("https://api.example/chat", { headers }))
  await fetch("https://api.example/chat", { headers, method: "POST" })
  await fetch("https://elsewhere.example/", { headers })
  const [request, options, elsewhere] = originalFetch.mock.calls.map(([, init]) => init)
  for (const init of [request, options]) {
    expect(Object.fromEntries(new Headers(init?.headers))).toEqual({
      authorization: "Bearer key",
      "http-referer": "https://site",
      "x-openrouter-title": "Tessro",
    })
  }
  expect(options?.method).toBe("POST")
  expect(elsewhere).toEqual({ headers })
})

it("the gateway loads its script from a path with special characters", () => {
  const home = mkdtempSync(join(tmpdir(), "tessro-patch-"))
  const script = join(home, 'a "b" \\c\\', "patch.cjs")
  mkdirSync(resolve(script, ".."))
  writeFileSync(script, "console.log('loaded')")
  const env = { ...process.env, NODE_OPTIONS: appendNodeRequire(undefined, script) }
  expect(execFileSync(process.execPath, ["-e", ""], { env, encoding: "utf8" })).toBe("loaded\n")
  rmSync(home, { recursive: true })
})
