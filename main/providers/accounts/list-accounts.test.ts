import { beforeEach, expect, test, vi } from "vitest"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { buildProviderKeyEnv } from "../key-environment.ts"
import { providersHome } from "../testing/providers-home.ts"
import {
  getDefaultProviderAccountId,
  getProviderAccount,
  listProviderAccountRecords,
  saveProviderAccount,
  setDefaultProviderAccount,
} from "./account-records.ts"
import { listAccounts } from "./list-accounts.ts"
import { getApiKey, setProviderSecret, storeApiKey } from "./provider-secrets.ts"
import { changeProviderStore, readProviderStore } from "./provider-store.ts"

const home = providersHome()
beforeEach(() => void vi.spyOn(console, "log").mockReturnValue())

const save = (id: string, vendorId: string, updatedAt: string, fields: Partial<ProviderAccount> = {}) =>
  saveProviderAccount({
    id,
    vendorId,
    label: id,
    enabled: true,
    isDefault: false,
    createdAt: updatedAt,
    updatedAt,
    ...fields,
  })
const configured = (...keys: string[]) =>
  home.write("brantlix.json", { models: { providers: Object.fromEntries(keys.map(key => [key, {}])) } })
const listed = async () => (await listAccounts()).map(({ id }) => id)

test("of several accounts for one provider only the latest remains, and takes over the default", async () => {
  save("older", "anthropic", "2026-01-01")
  save("newer", "anthropic", "2026-02-01")
  setDefaultProviderAccount("older")
  // The Chinese region wins even if the other one was changed later.
  save("global", "minimax-portal", "2026-03-01")
  save("chinese", "minimax-portal-cn", "2026-01-01")
  save("elsewhere", "deepseek", "2026-01-01")
  expect(await listed()).toEqual([])
  configured("anthropic", "minimax-portal")
  expect(await listed()).toEqual(["newer", "chinese"])
  expect(getDefaultProviderAccountId()).toBe("newer")
  expect(listProviderAccountRecords().map(({ id }) => id)).toEqual(["newer", "chinese", "elsewhere"])
})

test("an OpenAI account without a key is removed if there is a sign-in", async () => {
  save("openai", "openai", "2026-02-01")
  save("openai-codex", "openai", "2026-01-01", { authMode: "oauth_browser" })
  configured("openai", "openai-codex")
  vi.stubEnv("OPENAI_API_KEY", "sk-the-users-own")
  expect(await listed()).toEqual(["openai", "openai-codex"])
  vi.stubEnv("OPENAI_API_KEY", "")
  expect(await listed()).toEqual(["openai-codex"])
  expect(getProviderAccount("openai")).toBeNull()
})

test("a provider in the configuration gets an account, and replaces no other one", async () => {
  save("moonshot", "openai", "2026-01-01", { authMode: "oauth_browser" })
  home.write("brantlix.json", {
    models: {
      providers: {
        moonshot: { apiKey: "sk-written", models: [{ id: "k2", input: ["text", "image"] }, { id: "k1" }] },
        lost: {
          name: "Lost",
          baseUrl: "http://127.0.0.1:4711/providers/lost",
          api: "openai-responses",
          apiKey: "sk-lost",
          request: { timeoutSeconds: 180 },
        },
        named: { baseUrl: "https://n.example", apiKey: "NAMED_API_KEY" },
      },
    },
    agents: { defaults: { model: { primary: "moonshot/k1" } } },
  })
  const [moonshot, lost, named] = await listAccounts()
  expect(moonshot).toMatchObject({
    id: "moonshot-2",
    vendorId: "moonshot",
    model: "moonshot/k1",
    fallbackModels: ["moonshot/k2"],
    metadata: { runtimeKey: "moonshot", modelCatalog: [{ id: "k1" }, { id: "k2", supportsVision: true }] },
  })
  expect(getApiKey("moonshot-2")).toBe("sk-written")
  expect(lost).toMatchObject({
    id: "lost",
    label: "Lost",
    vendorId: "custom",
    apiProtocol: "openai-responses",
  })
  expect(lost!.baseUrl).toBeUndefined()
  expect(named).toMatchObject({ id: "named", authMode: "local" })
  expect(getApiKey("named")).toBeNull()
  expect(getProviderAccount("moonshot")).toMatchObject({ vendorId: "openai" })
})

test("providers stored by earlier versions are migrated to accounts", () => {
  const older = { name: "Old", type: "ollama", enabled: true, createdAt: "", updatedAt: "" }
  changeProviderStore(store => {
    store.schemaVersion = 0
    store.providers = { a: { id: "a", ...older }, b: { id: "b", ...older, fallbackProviderIds: ["a"] } }
    store.defaultProvider = "b"
    store.apiKeys = { a: "plain" }
  })
  expect(listProviderAccountRecords()).toMatchObject([
    { id: "a", isDefault: false, authMode: "local", apiProtocol: "openai-completions" },
    { id: "b", isDefault: true, fallbackAccountIds: ["a"] },
  ])
  expect(readProviderStore()).toMatchObject({
    schemaVersion: 2,
    providers: {},
    defaultProviderAccountId: "b",
  })
  expect(getApiKey("a")).toBe("plain")
})

test("the gateway gets stored keys as variables, and that of the vendor's own id takes precedence", () => {
  save("mine", "deepseek", "2026-01-01")
  setDefaultProviderAccount("mine")
  storeApiKey("mine", "first")
  expect(buildProviderKeyEnv()).toEqual({ env: { DEEPSEEK_API_KEY: "first" }, providerKeyCount: 1 })
  storeApiKey("deepseek", "second")
  storeApiKey("groq", "third")
  setProviderSecret({ type: "oauth", accountId: "openai", accessToken: "a", refreshToken: "r", expiresAt: 1 })
  expect(buildProviderKeyEnv()).toEqual({
    env: { DEEPSEEK_API_KEY: "second", GROQ_API_KEY: "third" },
    providerKeyCount: 3,
  })
})
