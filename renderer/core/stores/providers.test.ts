import { beforeEach, expect, test, vi } from "vitest"
import { useAgentsStore } from "./agents.ts"
import { useProvidersStore } from "./providers.ts"
import { fakeHost } from "./testing/fake-host.ts"

let host: ReturnType<typeof fakeHost>

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {})
  host = fakeHost()
  Object.assign(host.responses, {
    "providers.accounts": [],
    "providers.accountKeyInfo": [],
    "providers.vendors": [],
    "providers.getDefaultAccount": { accountId: "a" },
  })
})

test("accounts are loaded with the status of their keys", async () => {
  host.responses["providers.accounts"] = [
    { id: "a", vendorId: "openai", label: "Mine" },
    { id: "b", vendorId: "custom", label: "Other" },
  ]
  host.responses["providers.accountKeyInfo"] = [{ accountId: "a", hasKey: true, keyMasked: "sk***" }]
  await useProvidersStore.getState().init()
  expect(useProvidersStore.getState()).toMatchObject({
    defaultAccountId: "a",
    loading: false,
    statuses: [
      { id: "a", type: "openai", name: "Mine", hasKey: true, keyMasked: "sk***" },
      { id: "b", hasKey: false, keyMasked: null },
    ],
  })
})

test("older provider records are used if there are no accounts", async () => {
  host.responses["providers.list"] = [
    { id: "o", type: "ollama", name: "Local" },
    { id: "p", type: "openai", name: "Old", fallbackProviderIds: ["o"] },
  ]
  await useProvidersStore.getState().init()
  expect(useProvidersStore.getState().accounts).toMatchObject([
    { vendorId: "ollama", authMode: "local" },
    { vendorId: "openai", authMode: "api_key", label: "Old", fallbackAccountIds: ["o"] },
  ])
})

test("changing an account throws an error if the main process rejects it", async () => {
  host.responses["providers.updateAccount"] = { success: false }
  const { updateProvider, setDefaultAccount } = useProvidersStore.getState()
  await expect(updateProvider("a", { name: "New" }, "k")).rejects.toThrow("Failed to update provider account")
  expect(host.sent("providers.updateAccount")).toEqual([
    { accountId: "a", updates: { label: "New" }, apiKey: "k" },
  ])

  host.responses["providers.setDefaultAccount"] = { success: true }
  await setDefaultAccount("b")
  expect(useProvidersStore.getState().defaultAccountId).toBe("b")
  expect(host.sent("providers.accounts")).toHaveLength(0)
})

test("a key is validated with its id as account, vendor and provider", async () => {
  host.responses["providers.validateKey"] = { valid: false, error: "Wrong key", authFailure: true }
  const { validateApiKey } = useProvidersStore.getState()
  await expect(validateApiKey("openai", " sk ")).resolves.toEqual({
    valid: false,
    error: "Wrong key",
    authFailure: true,
  })
  expect(host.sent("providers.validateKey")).toEqual([
    { accountId: "openai", vendorId: "openai", providerId: "openai", apiKey: "sk" },
  ])
})

test("each response replaces the list of agents, and a failed request leaves it unchanged", async () => {
  host.responses["agents.create"] = { success: true, agents: [{ id: "x" }], defaultAgentId: "x" }
  await useAgentsStore.getState().createAgent("X", { inheritWorkspace: true })
  expect(useAgentsStore.getState()).toMatchObject({
    agents: [{ id: "x" }],
    defaultAgentId: "x",
    channelOwners: {},
  })
  host.responses["agents.delete"] = new Error("in use")
  await expect(useAgentsStore.getState().deleteAgent("x")).rejects.toThrow("in use")
  expect(useAgentsStore.getState()).toMatchObject({ error: "Error: in use", agents: [{ id: "x" }] })
  host.responses["agents.list"] = new Error("unsupported")
  await useAgentsStore.getState().fetchAgents()
  expect(useAgentsStore.getState()).toMatchObject({ error: "Error: unsupported", loading: false })
})
