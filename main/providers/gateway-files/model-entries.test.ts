import { expect, test } from "vitest"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { buildModelEntry, collectModelIds } from "./model-entries.ts"

const account = (fields: Partial<ProviderAccount>): ProviderAccount => ({
  id: "a",
  vendorId: "custom",
  label: "",
  enabled: true,
  isDefault: false,
  createdAt: "",
  updatedAt: "",
  ...fields,
})

test("only the provider's own name is removed from the beginning of a model's id", () => {
  const models = { model: "meta/llama", fallbackModels: ["openrouter/meta/llama", " ", "openrouter/x", "x"] }
  expect(collectModelIds(account({ vendorId: "openrouter", ...models }))).toEqual(["meta/llama", "x"])
})

const platform = account({
  id: "lumarix-ai",
  metadata: { modelCatalog: [{ id: "gpt-5.5", name: " Fast ", isDefault: true, maxTokens: 5 }] },
})
test.each([
  [
    "a known model in any spelling",
    account({}),
    "DeepSeek-V4-Pro",
    { name: "DeepSeek V4 Pro", maxTokens: 384_000 },
  ],
  ["any model of Ark", account({ vendorId: "ark" }), "ep-1", { name: "ep-1", contextWindow: 256_000 }],
  ["a model of the platform", platform, "gpt-5.5", { name: "Fast", maxTokens: 5, input: ["text"] }],
  [
    "a model of the platform with vision support",
    platform,
    "doubao-seed-2-0-pro",
    { input: ["text", "image"] },
  ],
])("describes %s", (_name, owner, id, fields) => {
  expect(buildModelEntry(owner, id)).toMatchObject({ id, cost: { input: 0 }, ...fields })
  expect(buildModelEntry(owner, id)).not.toHaveProperty("isDefault")
})
