/** Providers that somebody wrote into the gateway's configuration keep working, whatever is changed in the settings. */

import { beforeEach, expect, test, vi } from "vitest"
import { createProvidersHostService } from "./host.ts"
import { providersHome } from "./testing/providers-home.ts"

const home = providersHome()
const gateway = { getStatus: () => ({ state: "stopped" }), debouncedReload() {}, debouncedRestart() {} }
const host = createProvidersHostService(gateway as never)
beforeEach(() => void vi.spyOn(console, "log").mockReturnValue())

const rename = async (accountId: string) => {
  await host.accounts()
  const response = await host.updateAccount({ accountId, updates: { label: "New" } })
  expect(response).toMatchObject({ success: true })
}
const written = (providers: object, model?: object) =>
  home.write("brantlix.json", { models: { providers }, agents: { defaults: { model } } })

test.each(["acme", "google"])("the key of %s can be in an environment variable of any name", async key => {
  vi.stubEnv("ACMEKEY", "sk-0123456789")
  written({ [key]: { baseUrl: "https://acme.example/v1", apiKey: "ACMEKEY", models: [{ id: "m" }] } })
  await rename(key)
  expect(home.config().models.providers[key]).toMatchObject({ name: "New", apiKey: "ACMEKEY" })
  expect(home.credentials()).toBeUndefined()
  expect(await host.accountKeyInfo()).toMatchObject([{ hasKey: true, keyMasked: "sk-0*****6789" }])
})

test("a model's id that begins with its provider's name is kept whole", async () => {
  const models = [{ id: "nvidia/nemotron" }, { id: "meta/llama" }]
  written({ nvidia: { baseUrl: "https://acme.example/v1", models } })
  await host.accounts()
  expect(await host.setDefaultAccount({ accountId: "nvidia" })).toEqual({ success: true })
  expect(home.config().agents.defaults.model.primary).toBe("nvidia/nvidia/nemotron")
  expect(home.config().models.providers.nvidia.models).toMatchObject(models)
  expect(home.models().providers.nvidia.models).toMatchObject([{ id: "nvidia/nemotron" }])
})

test("renaming a provider keeps the fallback models", async () => {
  const model = { primary: "acme/large", fallbacks: ["acme/small", "other/m"] }
  written({ acme: { baseUrl: "https://acme.example/v1" }, other: { baseUrl: "https://o.example" } }, model)
  await rename("acme")
  expect(home.config().agents.defaults.model).toEqual(model)
  await host.updateAccount({ accountId: "acme", updates: { fallbackModels: [] } })
  expect(home.config().agents.defaults.model.fallbacks).toEqual([])
})

test.each([
  ["the default for a custom base URL", { baseUrl: "https://acme.example/v1" }, "openai-completions"],
  ["the vendor's if only the key is configured", { apiKey: "sk-ant-0123456789" }, "anthropic-messages"],
])("the protocol is %s", async (_name, entry, api) => {
  written({ anthropic: entry })
  await rename("anthropic")
  expect(home.config().models.providers.anthropic.api).toBe(api)
})

test("changing a provider doesn't change the protocol of another", async () => {
  const baseUrl = "https://acme.example/v1"
  written({ openai: { baseUrl }, acme: { baseUrl } }, { primary: "openai/m" })
  await rename("acme")
  // With this registry, the gateway fills the gaps of its configuration.
  expect(home.models().providers.openai.api).toBe("openai-completions")
})
