import { beforeEach, expect, test, vi } from "vitest"
import type { ProviderAccount, ProviderVendor } from "../../../../common/provider-account.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { fakeHost } from "../../../core/stores/testing/fake-host.ts"
import { draftOf, faultyField } from "./account-draft.ts"
import { saveAccount } from "./save-account.ts"
import { customVendor, freeKinds, newSubjectOf, subjectOf } from "./subject.ts"

const vendor = (id: string, fields?: Partial<ProviderVendor>) => ({
  id,
  name: id,
  canSignIn: false,
  ...fields,
})
const anthropic = vendor("anthropic", { defaultModelId: "opus" })
const account = (id: string, vendorId: string, fields?: Partial<ProviderAccount>): ProviderAccount => ({
  id,
  vendorId,
  label: "Mine",
  authMode: "api_key",
  enabled: true,
  isDefault: false,
  createdAt: "",
  updatedAt: "",
  ...fields,
})

let host: ReturnType<typeof fakeHost>
beforeEach(() => {
  vi.spyOn(console, "error").mockReturnValue()
  host = fakeHost()
  Object.assign(host.responses, {
    "providers.createAccount": { success: true },
    "providers.updateAccount": { success: true },
    "providers.setDefaultAccount": { success: true },
    "providers.getDefaultAccount": { accountId: null },
  })
  useProvidersStore.setState({ defaultAccountId: null })
})

test("a new account gets its vendor's defaults, and only the first one becomes the default", async () => {
  const subject = newSubjectOf(anthropic, "key")
  await saveAccount(subject, {
    ...draftOf(subject),
    apiKey: " sk-1 ",
    fallbackModels: "sonnet\n\n sonnet\nhaiku",
  })
  const [sent] = host.sent("providers.createAccount") as { account: ProviderAccount; apiKey?: string }[]
  expect(sent).toEqual({
    apiKey: "sk-1",
    account: {
      ...account("anthropic", "anthropic", { label: "anthropic" }),
      model: "opus",
      fallbackModels: ["sonnet", "haiku"],
      createdAt: expect.any(String),
      updatedAt: expect.any(String),
    },
  })
  expect(host.sent("providers.setDefaultAccount")).toEqual([{ accountId: "anthropic" }])

  host.responses["providers.getDefaultAccount"] = { accountId: "anthropic" }
  const local = newSubjectOf(customVendor, "custom")
  await saveAccount(local, { ...draftOf(local), baseUrl: "http://localhost:8080/v1", model: "m" })
  const [, second] = host.sent("providers.createAccount") as { account: ProviderAccount; apiKey?: string }[]
  expect(second!.apiKey).toBeUndefined()
  expect(second!.account).toMatchObject({
    label: "localhost:8080",
    authMode: "local",
    apiProtocol: "openai-completions",
  })
  expect(host.sent("providers.setDefaultAccount")).toHaveLength(1)
})

test("only changes are sent: an empty key keeps the stored one, and other headers stay", async () => {
  const stored = account("relay", "custom", {
    baseUrl: "https://relay.example/v1",
    model: "custom-relay/vendor/model",
    headers: { "user-agent": "Old/1", "X-Team": "a" },
    fallbackModels: ["custom-relay/other"],
  })
  const subject = subjectOf(stored, [])
  const draft = draftOf(subject)
  expect(draft).toMatchObject({ model: "vendor/model", userAgent: "Old/1", fallbackModels: "other" })
  await saveAccount(subject, draft)
  expect(host.sent("providers.updateAccount")).toEqual([])
  await saveAccount(subject, { ...draft, label: "New", userAgent: "" })
  await saveAccount(subject, { ...draft, apiKey: "sk-2" })
  expect(host.sent("providers.updateAccount")).toEqual([
    { accountId: "relay", updates: { label: "New", headers: { "X-Team": "a" } } },
    { accountId: "relay", updates: {}, apiKey: "sk-2" },
  ])
})

const catalog = (id: string) => ({ metadata: { modelCatalog: [{ id, name: id }] } })

test.each([
  [
    "OpenRouter's own model",
    account("openrouter", "openrouter"),
    "openrouter/auto",
    "openrouter/openrouter/auto",
  ],
  [
    "another maker's model on OpenRouter",
    account("openrouter", "openrouter"),
    "openrouter/openai/gpt",
    "openrouter/openai/gpt",
  ],
  [
    "a service whose model ids begin with its name",
    account("a", "custom", { metadata: { runtimeKey: "nvidia", ...catalog("nvidia/large").metadata } }),
    "nvidia/small",
    "nvidia/nvidia/small",
  ],
  ["an id that has the prefix", account("openai", "openai", catalog("gpt")), "openai/gpt-5", "openai/gpt-5"],
])("a model id gets the provider's prefix unless it has one: %s", async (_name, stored, typed, model) => {
  const subject = subjectOf({ ...stored, model: "m" }, [])
  await saveAccount(subject, { ...draftOf(subject), model: typed, fallbackModels: typed })
  expect(host.sent("providers.updateAccount")).toEqual([
    { accountId: stored.id, updates: { model, fallbackModels: [model] } },
  ])
  expect(draftOf(subjectOf({ ...stored, model }, [])).model).toBe(
    model === typed ? typed.replace(/^\w+\//, "") : typed,
  )
})

test.each([
  ["custom", { baseUrl: "", model: "m" }, "baseUrl"],
  ["custom", { baseUrl: "localhost:8080", model: "m" }, "baseUrl"],
  ["custom", { baseUrl: "https://a.example", model: " " }, "model"],
  ["key", { model: "m", apiKey: "sk-1" }, undefined],
  ["key", { model: "m" }, "apiKey"],
  ["key", { baseUrl: "a.example/v1", model: "m" }, "baseUrl"],
  ["key", { model: "m", apiKey: "sk-1", userAgent: "Тессро/1" }, "userAgent"],
] as const)("a new %s account with the fields %j has the invalid field %s", (kind, fields, faulty) => {
  const subject = newSubjectOf(kind === "custom" ? customVendor : anthropic, kind)
  expect(faultyField(subject, { ...draftOf(subject), ...fields })).toBe(faulty)
})

test("a vendor allows one account, OpenAI one of each kind, and custom servers any number", () => {
  const openAi = vendor("openai", { canSignIn: true })
  const miniMax = vendor("minimax-portal", { defaultAuthMode: "oauth_device" })
  const withKey = account("openai", "openai")
  const signedIn = account("openai-codex", "openai", { authMode: "oauth_browser" })
  expect(freeKinds(anthropic, [withKey])).toEqual(["key"])
  expect(freeKinds(anthropic, [account("anthropic", "anthropic")])).toEqual([])
  expect(freeKinds(miniMax, [])).toEqual(["signIn"])
  expect(freeKinds(openAi, [])).toEqual(["key", "signIn"])
  expect(freeKinds(openAi, [withKey])).toEqual(["signIn"])
  expect(freeKinds(vendor("openai"), [withKey])).toEqual([])
  expect(freeKinds(openAi, [withKey, signedIn])).toEqual([])
  expect(freeKinds(customVendor, [account("a", "custom")])).toEqual(["custom"])
})
