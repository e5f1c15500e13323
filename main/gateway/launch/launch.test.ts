import { execFileSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { afterEach, expect, it, vi } from "vitest"
import { defaultSettings } from "../../core/settings/default-settings.ts"
import { appendNodeRequire } from "../process/command-line.ts"
import { resolveChannelStartupPolicy } from "./channel-startup.ts"
import { buildLaunchEnvironment } from "./environment.ts"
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
] as const)("puts a directory in front of the search path on %s", (platform, env, expected) => {
  expect(prependPathEnv(env, "/new", platform).env).toEqual(expected)
})

it("gives the gateway its token and none of the variables that would mislead it", async () => {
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

it("keeps the user's proxy and Node options for the agents' commands", async () => {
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
  [
    "a channel that is off",
    '{ "channels": { "slack": { "token": "x", "enabled": false } } }',
    true,
    /^skipped/,
  ],
  ["a channel", '{ "channels": { "slack": { "token": "x" } } }', false, /\(slack\)/],
  ["damaged settings", '{ "channels": { "slack": { "tok', false, /unknown/],
])("with %s the gateway skips its channels or not", async (_, text, skipChannels, summary) => {
  const folder = mkdtempSync(join(tmpdir(), "tessro-channels-"))
  vi.stubEnv("BRANTLIX_STATE_DIR", folder)
  if (text) writeFileSync(join(folder, "brantlix.json"), text)
  const channelStartupSummary = expect.stringMatching(summary)
  expect(await resolveChannelStartupPolicy()).toEqual({ skipChannels, channelStartupSummary })
})

it("names the application to one provider and keeps the request's own headers", async () => {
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

it("has the gateway load its script from a folder of any name", () => {
  const home = mkdtempSync(join(tmpdir(), "tessro-patch-"))
  const script = join(home, 'a "b" \\c\\', "patch.cjs")
  mkdirSync(resolve(script, ".."))
  writeFileSync(script, "console.log('loaded')")
  const env = { ...process.env, NODE_OPTIONS: appendNodeRequire(undefined, script) }
  expect(execFileSync(process.execPath, ["-e", ""], { env, encoding: "utf8" })).toBe("loaded\n")
  rmSync(home, { recursive: true })
})
