import { expect, test } from "vitest"
import { initialModelFields, overrideToStore, withProvider } from "./model-fields.ts"

const choices = [{ runtimeProviderKey: "openai", accountId: "a", label: "Mine" }]

test.each([
  ["the agent's own model", { overrideModelRef: "a/b/c", modelRef: "x/y" }, "d/e", ["a", "b/c"]],
  ["the model in use", { overrideModelRef: null, modelRef: "x/y" }, "d/e", ["x", "y"]],
  ["the default model", { overrideModelRef: null, modelRef: null }, "d/e", ["d", "e"]],
  ["the first provider", { overrideModelRef: null, modelRef: "bare" }, null, ["openai", ""]],
])("the model fields start with %s", (_, agent, defaultModelRef, [providerKey, modelId]) => {
  expect(initialModelFields(agent, defaultModelRef, choices)).toEqual({ providerKey, modelId })
})

test.each([
  ["a", "large", "small"],
  ["a", " ", "small"],
  ["a", "typed", "typed"],
  ["gone", "old", "old"],
])("switching the provider from %s with the model %j selects the model %j", (providerKey, modelId, next) => {
  const providers = [
    { runtimeProviderKey: "a", accountId: "1", label: "A", configuredModelId: "large" },
    { runtimeProviderKey: "b", accountId: "2", label: "B", configuredModelId: "small" },
  ]
  expect(withProvider({ providerKey, modelId }, "b", providers)).toEqual({ providerKey: "b", modelId: next })
})

test.each([
  ["openai", " gpt ", "d/e", "openai/gpt"],
  ["d", "e ", " d/e", null],
  ["openai", " ", "d/e", null],
  ["", "gpt", null, null],
])(
  "the provider %j and the model %j with the default %j are stored as %j",
  (providerKey, modelId, defaultModelRef, override) => {
    expect(overrideToStore({ providerKey, modelId }, defaultModelRef)).toBe(override)
  },
)
