import { execFileSync } from "node:child_process"
import { mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { startPlatform } from "../../../gateway/testing/services/platform.ts"
import { app } from "../../../shell/fake-shell.ts"
import { withConfigLock } from "../../gateway/config/config-lock.ts"
import { clearPlatformApiKey, savePlatformApiKey } from "../../lumarix/key-store.ts"
import { createProviderChanges, mustSync } from "../../providers/account-changes.ts"
import {
  getProviderAccount,
  saveProviderAccount,
  setDefaultProviderAccount,
} from "../../providers/accounts/account-records.ts"
import { syncCustomProviderRoutes } from "../../providers/gateway-files/sync-before-start.ts"
import { providersHome } from "../../providers/testing/providers-home.ts"
import { updateAgentModel } from "../agents/update-agent.ts"
import { createApiKeyHostService } from "./account-service.ts"
import { provisionPlatformProvider } from "./provision.ts"
import { startAccount } from "./start.ts"

vi.mock("../../providers/model-proxy/provider-routes.ts", async original => ({
  ...(await original<object>()),
  setupModelProxyRoute: async ({ baseUrl }: { baseUrl: string }) => baseUrl,
}))

vi.mock("../agents/update-agent.ts", async original => {
  const { updateAgentModel, ...others } = await original<typeof import("../agents/update-agent.ts")>()
  return { ...others, updateAgentModel: vi.fn(updateAgentModel) }
})

const home = providersHome()
const platform = await startPlatform()
afterAll(() => platform.close())
const { apiKey } = platform.person

const gateway = {
  getStatus: () => ({ state: "running" }),
  restart: vi.fn(async (_reason: string) => {}),
  debouncedReload: vi.fn(),
  debouncedRestart: vi.fn(),
}
const host = createApiKeyHostService(gateway as never)

const catalogPath = "/system/dict/data/type/sys_openai_chat_model"
const own = {
  id: "11111111-own",
  vendorId: "custom",
  label: "Own",
  baseUrl: "http://own/v1",
  model: "mine",
  enabled: true,
  isDefault: false,
  createdAt: "2026-01-01T00:00:00.000Z",
  updatedAt: "2026-01-01T00:00:00.000Z",
}
const ownModel = "custom-11111111/mine"
const platformModel = "custom-lumarixa/lumarix-large"

beforeEach(() => {
  vi.stubEnv("HOME", home.state)
  vi.stubEnv("TESSRO_LUMARIX_BASE_URL", platform.url)
  clearPlatformApiKey()
  for (const path of ["/getInfo", catalogPath]) platform.respondWith(path, "obey")
  gateway.restart.mockClear()
})

const defaultModel = () => home.config()?.agents?.defaults.model?.primary
const addOwn = async () => {
  const changes = createProviderChanges(undefined, mustSync)
  await changes.saveAccount(own, "sk-own-0123456789")
  await changes.setDefaultAccount(own.id)
}
const restarted = (reason: string) =>
  expect.poll(() => gateway.restart.mock.calls.flat(), { timeout: 15_000 }).toContain(reason)
const signIn = async () => {
  expect(await host.acceptLogin({ apiKey: ` ${apiKey} ` })).toEqual({ success: true, info: null })
  await restarted("api_key_provider_config")
}
/** Returns the files that contain a text, in the gateway's and the application's folders. */
const filesWith = (text: string) =>
  [home.state, app.getPath("userData")].flatMap(folder =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter(entry => entry.isFile())
      .map(entry => `${entry.parentPath}/${entry.name}`)
      .filter(path => readFileSync(path, "utf8").includes(text)),
  )

test("signing in adds the platform's models and gives skills the key, and signing out undoes both", async () => {
  await addOwn()
  const later = { ...own, id: "22222222-later", updatedAt: "2026-02-01T00:00:00.000Z" }
  await createProviderChanges(undefined, mustSync).saveAccount(later, "sk-later-0123456789")
  home.write("agents/main/sessions/sessions.json", {
    one: { modelOverride: "custom-lumarixa/lumarix-small" },
  })
  home.write(".brantlix/skills/lumarix-collaboration/SKILL.md", "Needs LUMARIX_API_KEY")
  home.write(".brantlix/skills/lumarix-free/SKILL.md", "Needs nothing")
  // Reading a stranger's named pipe would never end.
  home.write(".brantlix/skills/lumarix-pipe/README.md", "")
  execFileSync("mkfifo", [join(home.state, ".brantlix/skills/lumarix-pipe/SKILL.md")])
  home.write("brantlix.json", {
    ...home.config(),
    skills: { entries: { "lumarix-collaboration": { env: { OWN: "1" } } } },
  })
  await signIn()
  expect(defaultModel()).toBe(platformModel)
  expect(home.config().models.providers["custom-lumarixa"]).toMatchObject({
    baseUrl: `${platform.url}/prod-api/v1`,
    apiKey,
    models: [{ id: "lumarix-large" }, { id: "lumarix-small" }],
  })
  expect(home.config().skills.entries).toEqual({
    "lumarix-collaboration": { apiKey, env: { OWN: "1", LUMARIX_API_KEY: apiKey } },
  })
  expect(process.env.LUMARIX_API_KEY).toBe(apiKey)

  expect(await host.clear()).toEqual({ success: true })
  await restarted("api_key_sign_out")
  expect(filesWith(apiKey)).toEqual([])
  expect(process.env).not.toHaveProperty("LUMARIX_API_KEY")
  expect(home.config().skills.entries).toEqual({ "lumarix-collaboration": { env: { OWN: "1" } } })
  expect(defaultModel()).toBe(ownModel)
  expect(home.read("agents/main/sessions/sessions.json")).toEqual({ one: {} })
})

test("signing out also removes the key from backups, deleted agents and all skills", async () => {
  await signIn()
  const config = readFileSync(join(home.state, "brantlix.json"), "utf8")
  const kept = {
    "brantlix.json.tessro-corrupt.2": `${config}, damaged`,
    ".brantlix.json.17.tmp": config,
    "agents/gone/agent/auth-profiles.json": { key: apiKey },
  }
  for (const [name, content] of Object.entries(kept)) home.write(name, content)
  home.write(".brantlix/skills/lumarix-new/SKILL.md", "Needs LUMARIX_API_KEY")
  await host.clear()
  await restarted("api_key_sign_out")
  expect(filesWith(apiKey)).toEqual([])
  expect(readFileSync(join(home.state, "brantlix.json.tessro-corrupt.2"), "utf8")).toBe(
    `${config.replaceAll(apiKey, "*".repeat(apiKey.length))}, damaged`,
  )
})

test("a gateway start during a sign-out doesn't restore the account", async () => {
  await signIn()
  const disk = Promise.withResolvers<void>()
  const slow = withConfigLock(() => disk.promise)
  await host.clear()
  const start = syncCustomProviderRoutes()
  await sleep(50)
  disk.resolve()
  await Promise.all([slow, start, restarted("api_key_sign_out")])
  expect(filesWith(apiKey)).toEqual([])
  expect(home.config().models.providers).not.toHaveProperty("custom-lumarixa")
})

test("a start changes the default model only if no other one is configured", async () => {
  await signIn()
  await addOwn()
  const before = getProviderAccount("lumarix-ai")
  await provisionPlatformProvider(apiKey, { isSignIn: false })
  expect(defaultModel()).toBe(ownModel)
  expect(getProviderAccount("lumarix-ai")).toEqual(before)

  setDefaultProviderAccount(null)
  home.write("brantlix.json", {})
  await provisionPlatformProvider(apiKey, { isSignIn: false })
  expect(defaultModel()).toBe(platformModel)
})

test("without a catalogue the models stay, and a new account gets them once it is available", async () => {
  platform.respondWith(catalogPath, { status: 503 })
  savePlatformApiKey(apiKey)
  const provisioned = provisionPlatformProvider(apiKey, { isSignIn: true, retryMs: 5 })
  const asked = platform.timesAsked(catalogPath)
  await expect.poll(() => platform.timesAsked(catalogPath)).toBeGreaterThan(asked + 2)
  expect(home.config()?.models).toBeUndefined()
  platform.respondWith(catalogPath, "obey")
  await provisioned
  const before = home.config().models
  expect(defaultModel()).toBe(platformModel)

  platform.respondWith(catalogPath, { code: 200, data: [{ dictValue: "old", status: "1" }] })
  await provisionPlatformProvider(apiKey, { isSignIn: false })
  expect(await host.refreshCatalog({ force: true })).toMatchObject({ reason: "catalog-empty-or-failed" })
  expect(home.config().models).toEqual(before)
})

test("a late catalogue doesn't override a default model that was chosen meanwhile", async () => {
  platform.respondWith(catalogPath, { status: 503 })
  savePlatformApiKey(apiKey)
  const provisioned = provisionPlatformProvider(apiKey, { isSignIn: true, retryMs: 5 })
  const asked = platform.timesAsked(catalogPath)
  await expect.poll(() => platform.timesAsked(catalogPath)).toBeGreaterThan(asked + 1)
  await addOwn()
  platform.respondWith(catalogPath, "obey")
  await provisioned
  expect(getProviderAccount("lumarix-ai")).not.toBeNull()
  expect(defaultModel()).toBe(ownModel)
})

test("refreshing the catalogue is throttled, and its first model becomes the default", async () => {
  await signIn()
  expect(await host.refreshCatalog()).toMatchObject({ success: true, throttled: true })
  expect(await host.refreshCatalog({ force: true })).toMatchObject({ refreshed: false, reason: "unchanged" })
  platform.respondWith(catalogPath, { code: 200, data: platform.catalog.toReversed() })
  expect(await host.refreshCatalog({ force: true })).toEqual({
    success: true,
    refreshed: true,
    throttled: false,
    models: ["lumarix-small", "lumarix-large"],
  })
  expect(defaultModel()).toBe("custom-lumarixa/lumarix-small")
})

test("a session's model is reset only if its provider no longer exists anywhere", async () => {
  await addOwn()
  saveProviderAccount({ ...own, id: "by-hand", metadata: { runtimeKey: "relay" } })
  home.write("agents/main/agent/models.json", { providers: { "only-here": {} } })
  home.write("agents/unnamed/agent/models.json", { providers: { "only-there": {} } })
  const chosen = {
    own: { modelOverride: ownModel },
    relay: { providerOverride: "relay", model: "m" },
    registry: { modelProvider: "only-here" },
    unnamed: { modelProvider: "only-there" },
    lost: { modelOverride: "custom-deleted/x", model: "x", label: "Kept" },
    bare: { modelOverride: "gpt" },
  }
  home.write("agents/main/sessions/sessions.json", chosen)
  home.write("agents/gone/sessions/sessions.json", "damaged")
  home.write("agents/blocked/sessions/sessions.json/a-folder", "in place of the file")
  await signIn()
  const { lost: _, bare: __, ...kept } = chosen
  const healed = { ...kept, lost: { label: "Kept" }, bare: {} }
  expect(home.read("agents/main/sessions/sessions.json")).toEqual(healed)

  home.write("agents/main/sessions/sessions.json", chosen)
  home.write("agents/main/agent/models.json", "damaged")
  await provisionPlatformProvider(apiKey, { isSignIn: false })
  expect(home.read("agents/main/sessions/sessions.json")).toEqual(chosen)
})

test("an agent that can't be changed doesn't keep the others from losing a deleted provider's model", async () => {
  await addOwn()
  const agents = ["one", "two", "three"].map(id => ({ id, model: "custom-deleted/x" }))
  home.write("brantlix.json", { ...home.config(), agents: { ...home.config().agents, list: agents } })
  vi.mocked(updateAgentModel).mockRejectedValueOnce(new Error('Agent "one" not found'))
  savePlatformApiKey(apiKey)
  await provisionPlatformProvider(apiKey, { isSignIn: false })
  expect(home.config().agents.list).toEqual([agents[0], { id: "two" }, { id: "three" }])
})

test("only a rejected key signs the user out", async () => {
  await signIn()
  const signedIn = { saved: true, verified: true }
  expect(await host.value({ verify: true })).toMatchObject({
    ...signedIn,
    apiKey: "lmx-************cdef",
    info: { userId: 42, nickName: "晨光科技", dept: "研发部" },
  })
  platform.respondWith("/getInfo", { code: 500, msg: `Busy with ${apiKey}` })
  expect(await host.value({ verify: true })).toMatchObject({
    ...signedIn,
    info: null,
    error: "Busy with ***",
  })
  // A firewall in between. Its page says nothing about the key.
  platform.respondWith("/getInfo", () => new Response("<h1>Blocked</h1>", { status: 403 }))
  expect(await host.value({ verify: true })).toMatchObject({ ...signedIn, error: "HTTP 403" })
  vi.stubEnv("TESSRO_LUMARIX_BASE_URL", "http://127.0.0.1:1")
  expect(await host.value({ verify: true })).toMatchObject({
    ...signedIn,
    error: "LumarixAI can't be reached",
  })
  vi.stubEnv("TESSRO_LUMARIX_BASE_URL", platform.url)
  platform.respondWith("/getInfo", { code: 401, msg: "expired" })
  expect(await host.value({ verify: true })).toMatchObject({ apiKey: null, saved: false, error: "expired" })
  await restarted("api_key_sign_out")
  expect(filesWith(apiKey)).toEqual([])
})

test("a start completes an interrupted sign-out", async () => {
  await signIn()
  clearPlatformApiKey()
  expect(filesWith(apiKey)).not.toEqual([])
  await startAccount(gateway as never, true)
  expect(filesWith(apiKey)).toEqual([])
})

test("an invalid API key is rejected", async () => {
  expect(await host.acceptLogin({ apiKey: " " })).toEqual({
    success: false,
    error: "API key cannot be empty",
  })
  expect(await host.acceptLogin({ apiKey: "not\na key" })).toEqual({
    success: false,
    error: "API key invalid",
  })
  expect(await host.validate({ apiKey: "wrong" })).toEqual({ success: false, error: "API Key 无效" })
  expect(await host.status()).toMatchObject({ saved: false, hasAddress: true })
})

test("a failed sign-out returns an error, and the user stays signed in", async () => {
  await signIn()
  const file = join(app.getPath("userData"), "tessro-api-key.json")
  rmSync(file)
  mkdirSync(join(file, "in the way"), { recursive: true })
  expect(await host.clear()).toEqual({ success: false, error: expect.stringContaining(file) })
  expect(await host.value()).toMatchObject({ saved: true })
  expect(gateway.restart).not.toHaveBeenCalledWith("api_key_sign_out")
  rmSync(file, { recursive: true })
})
