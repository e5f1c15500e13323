/*
 * Tests the pure functions that turn stored image settings into form texts, check them, build the
 * payload and merge the answer after a save. The tests start from `settings()`, a complete and
 * valid answer, and from `stored`, the form derived from it, and vary only the fields in question.
 */
import { expect, test } from "vitest"
import type { ImageGenerationSettings } from "../../../common/host/media.ts"
import { afterSave, findFault, formOf, hasChanged, toPayload } from "./image-form.ts"

const settings = (relay: Partial<ImageGenerationSettings["openAiRelay"]> = {}): ImageGenerationSettings => ({
  config: { primary: "tessro-openai-image/painter", fallbacks: [], timeoutMs: 30_000 },
  autoProviderFallback: false,
  defaultAgentId: "main",
  agents: [],
  openAiRelay: {
    enabled: true,
    baseUrl: "https://a.example/v1",
    model: "painter",
    providerKey: "tessro-openai-image",
    apiKeyConfigured: true,
    ...relay,
  },
})
const stored = formOf(settings())

// The first row is the control: the unchanged form has no fault.
test.each([
  [{}, undefined],
  [{ timeout: "0" }, "invalidTimeout"],
  [{ timeout: "-5" }, "invalidTimeout"],
  [{ baseUrl: " " }, "relayBaseUrlRequired"],
  [{ baseUrl: "images.example/v1" }, "relayBaseUrlInvalid"],
  [{ model: "" }, "relayModelRequired"],
  [{ model: "openai/painter" }, "relayModelInvalid"],
])("the form fields %j have the fault %s", (fields, fault) => {
  expect(findFault({ ...stored, ...fields }, settings())).toBe(fault)
})

test("an API key is required if none is stored for the service itself", () => {
  // Either change alone makes `hasOwnKey` false: no key at all, or one that belongs to the
  // provider "openai".
  for (const relay of [{ apiKeyConfigured: false }, { providerKey: "openai" }]) {
    expect(findFault(stored, settings(relay))).toBe("relayApiKeyRequired")
    expect(findFault({ ...stored, apiKey: "sk" }, settings(relay))).toBeUndefined()
  }
})

test("an empty timeout is sent as null, an empty key not at all, and later edits are kept", () => {
  expect(hasChanged(stored, settings())).toBe(false)
  // The blank key counts as none, so it is the empty timeout, null against 30000, that makes this
  // form differ.
  const sent = { ...stored, timeout: "", apiKey: " " }
  expect(hasChanged(sent, settings())).toBe(true)
  expect(toPayload(sent)).toEqual({
    timeoutMs: null,
    openAiRelayEnabled: true,
    openAiRelayBaseUrl: "https://a.example/v1",
    openAiRelayModel: "painter",
  })
  // The fraction is cut off, not rounded: rounding 2500.7 would give 2501.
  expect(toPayload({ ...stored, timeout: "2500.7", apiKey: " sk " })).toMatchObject({
    timeoutMs: 2500,
    openAiRelayApiKey: "sk",
  })
  // Only the model is edited after sending, so it stays "next", while the URL comes from the
  // answer. The timeout stays "" as it was sent, although the answer holds 30000.
  const now = { ...sent, model: "next" }
  const answer = settings({ baseUrl: "https://b.example/v1" })
  expect(afterSave(now, sent, answer)).toEqual({
    baseUrl: "https://b.example/v1",
    model: "next",
    apiKey: "",
    timeout: "",
  })
})
