import { expect, test } from "vitest"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import {
  disambiguateChoices,
  findModelChoice,
  modelChoicesForRuntime,
  pickDefaultModelRef,
  providerChoicesForRuntime,
} from "./model-choices.ts"

const account = (id: string, fields: Partial<ProviderAccount>): ProviderAccount => ({
  id,
  vendorId: id,
  label: id,
  authMode: "local",
  enabled: true,
  isDefault: false,
  createdAt: "",
  updatedAt: "2026-01-01",
  ...fields,
})

const accounts = [
  account("openai", { model: "openai/gpt-4o", fallbackModels: ["gpt-4o", " ", "o3"] }),
  account("newer", { model: "m", updatedAt: "2026-02-01" }),
  account("off", { model: "m", enabled: false }),
  account("keyless", { model: "m", authMode: "api_key" }),
  account("unset", { fallbackModels: ["m"] }),
  account("catalog", {
    authMode: "api_key",
    model: "unused",
    updatedAt: "2025-01-01",
    metadata: {
      modelCatalog: [
        { id: "big", name: " Big One " },
        { id: "big", name: "Twice" },
        // Here the provider's own name for the model begins with the provider's key.
        { id: "catalog/mini", name: "Mini" },
      ],
    },
  }),
]
const statuses = [
  { id: "keyless", hasKey: false },
  { id: "catalog", hasKey: true },
]

test("each model is offered once, first the default account's, then those of the newest accounts", () => {
  const choices = modelChoicesForRuntime(accounts, statuses, "openai")
  expect(choices.map(({ modelRef, label }) => [modelRef, label])).toEqual([
    ["openai/gpt-4o", "gpt-4o"],
    ["openai/o3", "o3"],
    ["newer/m", "m"],
    ["catalog/big", "Big One"],
    ["catalog/catalog/mini", "Mini"],
  ])
  expect(findModelChoice(choices, " o3 ")?.modelRef).toBe("openai/o3")
  expect(findModelChoice(choices, "other/o3")).toBeUndefined()
})

test("models with the same name are labelled with their provider", () => {
  const services = [
    account("Clinic", { vendorId: "clinic", model: "m" }),
    account("Other", { vendorId: "other", model: "m", fallbackModels: ["n"] }),
  ]
  const choices = disambiguateChoices(modelChoicesForRuntime(services, [], null), services)
  expect(choices.map(({ label }) => label).sort()).toEqual(["Clinic · m", "Other · m", "n"])
})

test("accounts with the same provider key are offered as one choice", () => {
  const portals = [
    account("a", { vendorId: "minimax-portal-cn", model: "minimax-portal/m1", updatedAt: "2026-02-01" }),
    account("b", { vendorId: "minimax-portal", model: "m2" }),
  ]
  const vendors = [{ id: "minimax-portal-cn", name: "MiniMax", canSignIn: true, modelIdPlaceholder: "model" }]
  expect(providerChoicesForRuntime(portals, null, vendors, null)).toEqual([
    {
      runtimeProviderKey: "minimax-portal",
      accountId: "a",
      label: "a (MiniMax)",
      modelIdPlaceholder: "model",
      configuredModelId: "m1",
    },
  ])
})

test("an agent's own model is preferred to the first choice, and that to the inherited model", () => {
  const choices = modelChoicesForRuntime([accounts[1]!], [], null)
  expect(pickDefaultModelRef({ overrideModelRef: "a/b", modelRef: "c/d" }, choices, "e/f")).toBe("a/b")
  expect(pickDefaultModelRef({ overrideModelRef: null, modelRef: "c/d" }, choices, "e/f")).toBe("newer/m")
  expect(pickDefaultModelRef({ modelRef: "c/d" }, null, "e/f")).toBe("c/d")
  expect(pickDefaultModelRef(undefined, [], "")).toBeNull()
})
