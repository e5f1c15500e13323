import { expect, test } from "vitest"
import { providersHome } from "../testing/providers-home.ts"
import { clearProviderAuthLockouts } from "./auth-lockouts.ts"
import {
  getApiKeyFromAuthProfiles,
  removeApiKeyFromAuthProfiles,
  saveApiKeyToAuthProfiles,
} from "./auth-profiles.ts"
import { getImageRelayState, syncImageGenerationRelay } from "./image-relay.ts"
import { removeProviderEverywhere } from "./remove-provider.ts"

const home = providersHome()
const twoAgents = { agents: { list: [{ id: "a" }, { id: " b " }, { id: "a" }, "c"] } }

test("a key is stored once for every agent, and can be removed", async () => {
  home.write("brantlix.json", twoAgents)
  home.write("agents/a/agent/auth-profiles.json", {
    version: 1,
    profiles: {},
    order: { x: ["x:work"] },
    own: 1,
  })
  for (const key of ["old", "new"]) await saveApiKeyToAuthProfiles("x", key)
  expect(home.credentials("a")).toEqual({
    version: 1,
    profiles: { "x:default": { type: "api_key", provider: "x", key: "new" } },
    order: { x: ["x:work", "x:default"] },
    lastGood: { x: "x:default" },
    own: 1,
  })
  expect(home.credentials("b").profiles).toHaveProperty("x:default")
  expect(await getApiKeyFromAuthProfiles("x")).toBe("new")
  await removeApiKeyFromAuthProfiles("x")
  expect(home.credentials("a")).toMatchObject({ profiles: {}, order: { x: ["x:work"] }, lastGood: {} })
})

test("the first key of all is stored for every agent", async () => {
  home.write("brantlix.json", twoAgents)
  await saveApiKeyToAuthProfiles("x", "key")
  for (const agent of ["a", "b"]) expect(home.credentials(agent).profiles).toHaveProperty("x:default")
})

test("removing a provider removes its credentials, its models and its place as the default", async () => {
  const profile = (provider: string) => ({ type: "api_key", provider, key: "k" })
  home.write("brantlix.json", {
    models: { providers: { openai: {}, "openai-codex": {}, x: {} } },
    auth: { profiles: { one: { provider: "openai-codex" }, two: { provider: "x" } } },
    agents: { defaults: { model: { primary: "openai/m", fallbacks: ["x/m", "openai/n"] } } },
  })
  home.write("agents/main/agent/auth-profiles.json", {
    profiles: { a: profile("openai"), b: profile("openai-codex"), c: profile("x") },
  })
  home.write("agents/main/agent/models.json", { providers: { openai: {}, x: {} } })
  await removeProviderEverywhere("openai")
  expect(home.config()).toMatchObject({
    models: { providers: { "openai-codex": {}, x: {} } },
    auth: { profiles: { two: {} } },
    agents: { defaults: { model: { fallbacks: ["x/m"] } } },
  })
  expect(home.config().agents.defaults.model).not.toHaveProperty("primary")
  expect(Object.keys(home.credentials().profiles)).toEqual(["c"])
  expect(Object.keys(home.models().providers)).toEqual(["x"])
})

test("clearing a provider's lockouts resets only its own credentials", async () => {
  home.write("agents/main/agent/auth-profiles.json", { profiles: { "x:work": { provider: "x" } } })
  const usageStats = {
    "x:work": { errorCount: 0, lastUsed: 5 },
    "x:default": { cooldownUntil: 9 },
    y: { cooldownUntil: 9 },
  }
  home.write("agents/main/agent/auth-state.json", { version: 1, usageStats })
  expect(await clearProviderAuthLockouts("x")).toEqual({ cleared: 2, agents: ["main"] })
  expect(home.read("agents/main/agent/auth-state.json").usageStats).toEqual({
    "x:work": { lastUsed: 5 },
    "x:default": {},
    y: usageStats.y,
  })
})

test("enabling the image relay stores its base URL, and disabling it leaves nothing", async () => {
  await expect(syncImageGenerationRelay({ enabled: true, baseUrl: " / " })).rejects.toThrow("is required")
  const on = { enabled: true, baseUrl: "https://r.example/", apiKey: "k", imageModelIds: [" a ", "a"] }
  await syncImageGenerationRelay(on)
  expect(getImageRelayState(home.config())).toEqual({
    enabled: true,
    baseUrl: "https://r.example/v1",
    providerKey: "tessro-openai-image",
  })
  expect(home.config().models.providers["tessro-openai-image"].models).toMatchObject([{ id: "a" }])
  const config = home.config()
  home.write("brantlix.json", {
    ...config,
    agents: { defaults: { imageGenerationModel: { primary: "tessro-openai-image/a" } } },
  })
  await syncImageGenerationRelay({ enabled: false })
  expect(JSON.stringify([home.config(), home.credentials()])).not.toContain("tessro-openai-image")
})
