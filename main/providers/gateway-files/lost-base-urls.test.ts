import { expect, test } from "vitest"
import { saveProviderAccount } from "../accounts/account-records.ts"
import { createProvidersHostService } from "../host.ts"
import { providersHome } from "../testing/providers-home.ts"
import { syncCustomProviderRoutes } from "./sync-before-start.ts"

const home = providersHome()
const host = createProvidersHostService({} as never)

const route = (key: string, port = 40731) => `http://127.0.0.1:${port}/providers/${key}`
/** Returns an entry as the application writes it. */
const written = (key: string) => ({
  name: "Acme",
  baseUrl: route(key),
  api: "openai-completions",
  apiKey: "sk-0123456789",
  models: [{ id: "large" }],
  request: { timeoutSeconds: 180 },
})
const addresses = () =>
  Object.values<{ baseUrl: string }>(home.config().models.providers).map(({ baseUrl }) => baseUrl)

test("without the accounts, the proxy's old URLs count as missing, and the names are kept", async () => {
  const providers = { "custom-5f0c9e2a": written("custom-5f0c9e2a"), acme: written("acme") }
  home.write("brantlix.json", { models: { providers } })
  await syncCustomProviderRoutes()
  const missing = [route("custom-5f0c9e2a", 0), route("acme", 0)]
  expect(addresses()).toEqual(missing)
  expect(await host.accounts()).toMatchObject([
    { id: "custom-5f0c9e2a", label: "Acme", authMode: "api_key" },
    { id: "acme", label: "Acme" },
  ])
  for (const account of await host.accounts()) expect(account.baseUrl).toBeUndefined()
  await syncCustomProviderRoutes()
  expect(addresses()).toEqual(missing)
})

test.each([
  [
    "a server of the user's own with a similar path",
    "acme",
    { baseUrl: route("acme"), apiKey: "sk-0123456789" },
  ],
  ["a renamed provider without a key", "acme", { ...written("acme"), apiKey: undefined }],
  ["the route of another provider", "acme", { ...written("acme"), baseUrl: route("other") }],
  [
    "a server on another machine",
    "acme",
    { ...written("acme"), baseUrl: "http://192.168.0.2:80/providers/acme" },
  ],
])("%s keeps its base URL", async (_name, key, entry) => {
  home.write("brantlix.json", { models: { providers: { [key]: entry } } })
  await syncCustomProviderRoutes()
  expect(addresses()).toEqual([entry.baseUrl])
  expect(await host.accounts()).toMatchObject([{ baseUrl: entry.baseUrl }])
})

test("the proxy's URL of a known account stays", async () => {
  const providers = { acme: written("acme") }
  home.write("brantlix.json", { models: { providers } })
  const [account] = await host.accounts()
  saveProviderAccount({ ...account!, authMode: "local", baseUrl: "https://acme.example" })
  await syncCustomProviderRoutes()
  expect(addresses()).toEqual([route("acme")])
})
