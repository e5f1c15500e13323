import { readdirSync, readFileSync, rmSync } from "node:fs"
import { beforeEach, expect, test, vi } from "vitest"
import type { ProviderAccount } from "../../common/provider-account.ts"
import { safeStorage } from "../../shell/fake-shell.ts"
import { logger } from "../core/logger.ts"
import { getProviderAccount, saveProviderAccount } from "./accounts/account-records.ts"
import { getProviderSecret } from "./accounts/provider-secrets.ts"
import { syncCustomProviderRoutes } from "./gateway-files/sync-before-start.ts"
import { syncProviderAuth } from "./gateway-files/sync-credentials.ts"
import { createProvidersHostService } from "./host.ts"
import { createLegacyProviderModule } from "./legacy-api/legacy-provider-module.ts"
import { saveSignIn } from "./sign-in/save-sign-in.ts"
import { providersHome } from "./testing/providers-home.ts"

vi.mock("./model-proxy/provider-routes.ts", async original => ({
  ...(await original<typeof import("./model-proxy/provider-routes.ts")>()),
  setupModelProxyRoute: async ({ vendorId, authMode, runtimeKey, baseUrl }: Record<string, string>) =>
    vendorId === "custom" && authMode === "api_key" ? `http://127.0.0.1:9/providers/${runtimeKey}` : baseUrl,
}))

const home = providersHome()
const gateway = {
  getStatus: () => ({ state: "running" }) as never,
  debouncedReload: vi.fn(),
  debouncedRestart: vi.fn(),
}
const host = createProvidersHostService(gateway)

beforeEach(() => {
  vi.restoreAllMocks()
  vi.clearAllMocks()
})

const key = "sk-marked-0123456789"
const uuid = "5f0c9e2a-77aa-4b1e-9d3f-0a1b2c3d4e5f"
const account = (id: string, fields: Partial<ProviderAccount> = {}): ProviderAccount => ({
  id,
  vendorId: id,
  label: id,
  enabled: true,
  isDefault: false,
  createdAt: "2026-01-01T00:00:00.000Z",
  updatedAt: "2026-01-01T00:00:00.000Z",
  ...fields,
})
const relay = account(uuid, {
  vendorId: "custom",
  label: "My relay",
  baseUrl: "https://relay.example/v1/chat/completions/",
  apiProtocol: "openai-completions",
  model: "meta/llama",
  fallbackModels: ["small"],
})
const tokens = { accessToken: "access-1", refreshToken: "refresh-1", expiresAt: 1000, subject: "me" }
const signIn = account("openai-codex", { vendorId: "openai", authMode: "oauth_browser", model: "gpt-5.5" })

const defaultModel = () => home.config().agents?.defaults.model
const listedIds = async () => (await host.accounts()).map(({ id }) => id)

test("a new account is configured in the gateway, and used only once it is the default", async () => {
  expect(await host.createAccount({ account: relay, apiKey: ` ${key} ` })).toMatchObject({ success: true })
  expect(home.config().models.providers["custom-5f0c9e2a"]).toMatchObject({
    name: "My relay",
    baseUrl: "http://127.0.0.1:9/providers/custom-5f0c9e2a",
    api: "openai-completions",
    apiKey: key,
    models: [{ id: "meta/llama" }, { id: "small" }],
  })
  expect(home.credentials().profiles["custom-5f0c9e2a:default"]).toMatchObject({ key })
  expect(home.models().providers["custom-5f0c9e2a"].models).toHaveLength(2)
  expect(home.config().agents).toBeUndefined()

  expect(await host.setDefaultAccount({ accountId: uuid })).toEqual({ success: true })
  expect(defaultModel()).toEqual({
    primary: "custom-5f0c9e2a/meta/llama",
    fallbacks: ["custom-5f0c9e2a/small"],
  })
  await host.updateAccount({ accountId: uuid, updates: { model: "other" } })
  expect(defaultModel().primary).toBe("custom-5f0c9e2a/other")
  expect((await host.accounts())[0]!.metadata!.modelCatalog![0]!.id).toBe("other")
  expect(gateway.debouncedReload).toHaveBeenCalled()
})

test("each agent's own list describes the model that the agent uses", async () => {
  home.write("brantlix.json", {
    agents: {
      list: [
        { id: "a", model: "custom-5f0c9e2a/tiny" },
        { id: "b", model: { primary: "gone/m" } },
      ],
    },
  })
  home.write("agents/a/agent/models.json", { providers: { other: { own: 1 } } })
  await host.createAccount({ account: relay, apiKey: key })
  expect(home.models("a").providers).toMatchObject({
    other: { own: 1 },
    "custom-5f0c9e2a": { apiKey: key, models: [{ id: "tiny", cost: { input: 0 } }] },
  })
  expect(home.models("b").providers["custom-5f0c9e2a"].models).toHaveLength(2)
})

test("an update without a change writes nothing, and an empty key is deleted from all files", async () => {
  await host.createAccount({ account: relay, apiKey: key })
  vi.clearAllMocks()
  const same = await host.updateAccount({ accountId: uuid, updates: { label: "My relay" } })
  expect(same).toMatchObject({ success: true, noChange: true })
  expect(gateway.debouncedReload).not.toHaveBeenCalled()

  await host.updateAccount({ accountId: uuid, apiKey: "" } as never)
  expect(JSON.stringify([home.config(), home.credentials(), home.models()])).not.toContain(key)
  expect(readFileSync(home.store, "utf8")).not.toContain('apiKey"')
  expect(gateway.debouncedRestart).toHaveBeenCalled()
  // Without a key, the account counts as a local server, which the page still offers.
  expect(getProviderAccount(uuid)).toMatchObject({ authMode: "local" })
  expect(home.config().models.providers["custom-5f0c9e2a"].baseUrl).toBe("https://relay.example/v1")
})

test("nothing is stored of an account that can't be written to the gateway's files", async () => {
  const corruptText = '{ "models": '
  home.write("brantlix.json", corruptText)
  const response = await host.createAccount({ account: relay, apiKey: key })
  expect(response).toMatchObject({ success: false, error: expect.stringContaining("is damaged") })
  expect(getProviderAccount(uuid)).toBeNull()
  expect(getProviderSecret(uuid)).toBeNull()
  expect(home.credentials()).toBeUndefined()
  expect(readFileSync(`${home.state}/brantlix.json`, "utf8")).toBe(corruptText)

  const unknown = { ...relay, apiProtocol: "telepathy" as never }
  expect(await host.createAccount({ account: unknown })).toMatchObject({ success: false })
  expect(await host.createAccount({ account: { ...relay, baseUrl: "" } })).toMatchObject({ success: false })
  expect(getProviderAccount(uuid)).toBeNull()
})

test("a failed update of an account with a sign-in restores the sign-in", async () => {
  await saveSignIn(signIn, tokens)
  home.write("brantlix.json", "{")
  const response = await host.updateWithKey({
    providerId: "openai-codex",
    updates: { name: "New" },
    apiKey: key,
  })
  expect(response).toMatchObject({ success: false })
  expect(getProviderSecret("openai-codex")).toMatchObject(tokens)
  expect(getProviderAccount("openai-codex")).toMatchObject({
    label: "openai-codex",
    authMode: "oauth_browser",
  })
})

test("a key that can't be written to the gateway's files doesn't replace the stored one", async () => {
  await host.createAccount({ account: relay, apiKey: key })
  home.write("brantlix.json", "{")
  for (const response of [
    await host.setApiKey({ providerId: uuid, apiKey: "new" }),
    await host.updateAccount({ accountId: uuid, updates: {}, apiKey: "" }),
    await host.deleteAccountApiKey({ accountId: uuid }),
  ]) {
    expect(response).toMatchObject({ success: false })
  }
  expect(getProviderSecret(uuid)).toMatchObject({ apiKey: key })
  expect(home.credentials().profiles["custom-5f0c9e2a:default"]).toMatchObject({ key })
})

test("a key without an account isn't replaced if the agents' files can't be written", async () => {
  await host.setApiKey({ providerId: "groq", apiKey: key })
  expect(home.credentials().profiles["groq:default"]).toMatchObject({ key })
  // A file in place of the agent's folder.
  rmSync(`${home.state}/agents/main/agent`, { recursive: true })
  home.write("agents/main/agent", "")
  expect(await host.setApiKey({ providerId: "groq", apiKey: "new" })).toMatchObject({ success: false })
  expect(getProviderSecret("groq")).toMatchObject({ apiKey: key })
})

test("corrupt credentials are kept beside the new ones, and those without a version stay valid", async () => {
  await saveSignIn(signIn, tokens)
  home.write("agents/main/agent/auth-profiles.json", "{ broken")
  await host.createAccount({ account: account("anthropic", { model: "m" }), apiKey: key })
  expect(Object.keys(home.credentials().profiles)).toEqual(["openai-codex:default", "anthropic:default"])
  const kept = readdirSync(`${home.state}/agents/main/agent`).filter(name => name.includes("corrupt"))
  expect(readFileSync(`${home.state}/agents/main/agent/${kept[0]}`, "utf8")).toBe("{ broken")

  const other = { type: "api_key", provider: "groq", key: "gsk" }
  home.write("agents/main/agent/auth-profiles.json", { profiles: { "groq:default": other } })
  await syncProviderAuth()
  expect(home.credentials().profiles).toMatchObject({ "groq:default": other, "anthropic:default": { key } })
})

test("a key that can't be decrypted still counts as stored, and isn't deleted", async () => {
  await host.createAccount({ account: account("openai", { model: "gpt-5.5" }), apiKey: key })
  await saveSignIn(signIn, tokens)
  home.write("agents/main/agent/auth-profiles.json", {})
  vi.spyOn(safeStorage, "decryptString").mockImplementation(() => {
    throw new Error("locked")
  })
  expect(await listedIds()).toEqual(["openai", "openai-codex"])
  const info = await host.accountKeyInfo()
  expect(info[0]).toMatchObject({ accountId: "openai", hasKey: true })
  await syncProviderAuth()
  vi.restoreAllMocks()
  expect(getProviderSecret("openai")).toMatchObject({ apiKey: key })
})

test("tokens that the gateway has refreshed replace the stored ones, until the next sign-in", async () => {
  await saveSignIn(signIn, tokens)
  const credentials = home.credentials()
  const profile = credentials.profiles["openai-codex:default"]
  expect(profile).toMatchObject({ access: "access-1", tokenUrl: expect.stringContaining("/oauth/token") })
  Object.assign(profile, { access: "access-2", refresh: "refresh-2", expires: 2000 })
  home.write("agents/main/agent/auth-profiles.json", credentials)
  await syncProviderAuth()
  expect(home.credentials().profiles["openai-codex:default"].access).toBe("access-2")
  expect(getProviderSecret("openai-codex")).toMatchObject({ refreshToken: "refresh-2", expiresAt: 2000 })

  await saveSignIn(signIn, { ...tokens, accessToken: "another user's", expiresAt: 1500 })
  await syncProviderAuth()
  expect(home.credentials().profiles["openai-codex:default"].access).toBe("another user's")
})

test("renaming an account with a sign-in keeps the sign-in, also through the legacy form", async () => {
  await saveSignIn(signIn, tokens)
  expect(await host.getDefaultAccount()).toEqual({ accountId: "openai-codex" })
  await host.updateAccount({ accountId: "openai-codex", updates: { label: "Work" } })
  await host.updateWithKey({ providerId: "openai-codex", updates: { name: "Mine" } })
  expect(home.config().models.providers["openai-codex"]).toMatchObject({
    name: "Mine",
    api: "openai-codex-responses",
    baseUrl: "https://api.openai.com/v1",
  })
  expect(home.config().models.providers["openai-codex"]).not.toHaveProperty("apiKey")
  expect(getProviderAccount("openai-codex")).toMatchObject({ authMode: "oauth_browser", isDefault: true })

  const miniMax = account("minimax-portal", { authMode: "oauth_device", baseUrl: "https://m.example/v1/" })
  await saveSignIn(miniMax, tokens)
  await host.updateAccount({ accountId: "minimax-portal", updates: { label: "Mini" } })
  expect(home.config().models.providers["minimax-portal"]).toMatchObject({
    baseUrl: "https://m.example/anthropic",
    authHeader: true,
    apiKey: "minimax-oauth",
  })
  expect(defaultModel().primary).toBe("minimax-portal/MiniMax-M2.7")
})

test("deleting an account keeps the others, and another one becomes the default", async () => {
  await saveSignIn(signIn, tokens)
  await host.createAccount({ account: account("openai", { model: "gpt-5.5" }), apiKey: key })
  await host.createAccount({ account: relay, apiKey: key })
  await host.setDefaultAccount({ accountId: "openai" })

  expect(await host.deleteAccount({ accountId: "openai" })).toEqual({ success: true })
  expect(home.credentials().profiles["openai-codex:default"]).toMatchObject({ access: "access-1" })
  expect(home.config().models.providers).not.toHaveProperty("openai")
  expect(await listedIds()).toEqual(["openai-codex", uuid])
  expect(await host.getDefaultAccount()).toEqual({ accountId: "openai-codex" })
  expect(defaultModel().primary).toBe("openai-codex/gpt-5.5")

  for (const accountId of ["openai-codex", uuid]) await host.deleteAccount({ accountId })
  expect(await listedIds()).toEqual([])
  expect(await host.getDefaultAccount()).toEqual({ accountId: null })
  expect(defaultModel().primary).toBeUndefined()
})

test("an account whose deletion fails is kept", async () => {
  await host.createAccount({ account: relay, apiKey: key })
  home.write("brantlix.json", "{")
  expect(await host.deleteAccount({ accountId: uuid })).toMatchObject({ success: false })
  expect(getProviderAccount(uuid)).not.toBeNull()
  await expect(host.accounts()).rejects.toThrow("is damaged")
})

test("providers written by hand keep their ids and settings when their label changes", async () => {
  const local = { baseUrl: "http://127.0.0.1:11434", api: "ollama" }
  const mine = {
    baseUrl: "https://relay.example",
    api: "anthropic-messages",
    apiKey: key,
    authHeader: true,
    models: [{ id: "large", maxTokens: 9000 }, { id: "small" }],
  }
  home.write("brantlix.json", {
    models: { providers: { ollama: local, relay: mine } },
    agents: { defaults: { model: { primary: "ollama/qwen3", fallbacks: ["relay/small"] } } },
  })
  const accounts = await host.accounts()
  expect(accounts).toMatchObject([
    { id: "ollama", vendorId: "ollama", authMode: "local", model: "ollama/qwen3" },
    {
      id: "relay",
      vendorId: "custom",
      authMode: "api_key",
      model: "large",
      apiProtocol: "anthropic-messages",
    },
  ])
  expect(await host.getDefaultAccount()).toEqual({ accountId: "ollama" })
  await host.updateAccount({ accountId: "ollama", updates: { model: "qwen4" } })
  expect(defaultModel()).toEqual({ primary: "ollama/qwen4", fallbacks: ["relay/small"] })
  for (const accountId of ["ollama", "relay"]) {
    expect(await host.updateAccount({ accountId, updates: { label: "New" } })).toMatchObject({
      success: true,
    })
    expect(await host.setDefaultAccount({ accountId })).toMatchObject({ success: true })
  }
  expect(Object.keys(home.config().models.providers)).toEqual(["ollama", "relay"])
  expect(home.config().models.providers.relay).toMatchObject({
    ...mine,
    baseUrl: expect.any(String),
    name: "New",
  })
  expect(home.config().models.providers.ollama.baseUrl).toBe("http://127.0.0.1:11434/v1")
  expect(defaultModel().primary).toBe("relay/large")
  expect(await listedIds()).toEqual(["ollama", "relay"])
})

test("saving through the legacy form keeps fields that the caller omits", async () => {
  home.write("brantlix.json", {
    models: { providers: { relay: { baseUrl: "https://relay.example", api: "google-generative-ai" } } },
  })
  await host.accounts()
  const config = { id: "relay", type: "custom", name: "New", model: "m", enabled: true }
  expect(await host.save({ config: config as never })).toEqual({ success: true })
  expect(home.config().models.providers).toMatchObject({
    relay: { name: "New", baseUrl: "https://relay.example", api: "google-generative-ai" },
  })
})

test("an account that can't be written doesn't keep the gateway from starting", async () => {
  await host.createAccount({ account: relay, apiKey: key })
  home.write("brantlix.json", "{")
  await expect(syncCustomProviderRoutes()).resolves.toBeUndefined()
})

test("accounts that a new configuration lacks are restored before the gateway starts", async () => {
  await saveSignIn(signIn, tokens)
  await host.createAccount({ account: account("deepseek", { model: "m" }), apiKey: key })
  const { models, ...rest } = home.config()
  const local = { baseUrl: "http://127.0.0.1:11434", api: "ollama" }
  home.write("brantlix.json", { ...rest, models: { providers: { ...models.providers, local } } })
  await host.accounts()
  saveProviderAccount(account("lumarix-ai", { vendorId: "custom", baseUrl: "https://signed-out.example" }))
  home.write("brantlix.json", { gateway: { port: 1 } })
  await syncCustomProviderRoutes()
  const { providers } = home.config().models
  expect(Object.keys(providers)).toEqual(["openai-codex", "deepseek", "local"])
  // The restored entry has a protocol that needs the version in the URL.
  expect(providers.local.baseUrl).toBe("http://127.0.0.1:11434/v1")
  expect(defaultModel().primary).toBe("openai-codex/gpt-5.5")
  home.write("brantlix.json", { ...home.config(), agents: { defaults: { model: "deepseek/other" } } })
  await syncCustomProviderRoutes()
  expect(defaultModel()).toBe("deepseek/other")
})

test("a stored URL of Azure in an unsupported form is corrected at the next start", async () => {
  const shown = "https://acme.openai.azure.com/openai/responses?api-version=2025-04-01-preview"
  await host.createAccount({ account: account("openai", { baseUrl: shown, model: "m" }), apiKey: key })
  const { models, ...rest } = home.config()
  const openai = { ...models.providers.openai, baseUrl: shown }
  home.write("brantlix.json", { ...rest, models: { providers: { openai } } })
  await syncCustomProviderRoutes()
  expect(home.config().models.providers.openai.baseUrl).toBe("https://acme.openai.azure.com/openai/v1")
})

test("no response and no log line contains a stored key", async () => {
  const lines: unknown[] = []
  for (const level of ["debug", "info", "warn", "error"] as const) {
    vi.spyOn(logger, level).mockImplementation((...line) => void lines.push(line))
  }
  const older = createLegacyProviderModule(gateway)
  const responses = [
    await host.createAccount({ account: relay, apiKey: key }),
    await host.createAccount({ account: account("deepseek", { model: "m" }), apiKey: key }),
    await host.updateAccount({ accountId: uuid, updates: {}, apiKey: key }),
    await host.accounts(),
    await host.accountKeyInfo(),
    await host.list(),
    await older.list!(undefined),
  ]
  for (const accountId of [uuid, "deepseek"]) {
    responses.push(
      await host.getAccountApiKey({ accountId }),
      await host.getApiKey({ providerId: accountId }),
      await older.getApiKey!(accountId),
      await older.get!({ providerId: accountId }),
      await older.deleteApiKey!([accountId]),
    )
  }
  expect(JSON.stringify(responses)).toContain("sk-m************6789")
  expect(JSON.stringify([responses, lines])).not.toContain(key)
})
