import { expect, test } from "vitest"
import { findModel } from "./resolve-model.ts"

const at = (baseUrl: string, ...ids: string[]) => ({ baseUrl, models: ids.map(id => ({ id })) })
const openRouter = "https://openrouter.ai/api/v1"

test.each([
  ["acme/large", at("https://acme.example", "large"), "large"],
  ["openrouter/openai/gpt", at(openRouter), "openai/gpt"],
  ["openrouter/openrouter/auto", at(openRouter), "openrouter/auto"],
  ["openrouter/auto", at(openRouter), "openrouter/auto"],
  // Another service that the user has entered as "openrouter".
  ["openrouter/auto", at("https://relay.example/v1"), "auto"],
  ["nvidia/nemotron", at("https://acme.example", "nvidia/nemotron"), "nvidia/nemotron"],
  ["nvidia/nvidia/nemotron", at("https://acme.example", "nvidia/nemotron"), "nvidia/nemotron"],
  ["nvidia/nemotron", at("https://acme.example", "nemotron"), "nemotron"],
])("%s with the provider %j has the model ID %s", (reference, entry, id) => {
  const provider = reference.split("/")[0]!
  const config = { models: { providers: { [provider]: entry } } }
  expect(findModel(reference, config as never, "/nowhere").id).toBe(id)
})
