/*
 * Runs the image settings and the test generation end to end, against a configuration file in a
 * temporary home folder and an image server that the tests start themselves. Before each test a
 * new home with two agents is created and the server is set back to answering with a picture, so
 * neither saved settings nor a simulated error reach the next test. The tests save through the
 * service, then check both what it returns and what the file contains.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { startImages } from "../../../../gateway/testing/services/images.ts"
import { redCircle } from "../../../../gateway/testing/services/red-circle.ts"
import { imageService } from "./index.ts"

const { imageGenerationSettings, saveImageGenerationSettings, testImageGeneration } = imageService
/**
 * Shared by the tests of this file, so an answer set with respondWith stays until it is changed;
 * beforeEach resets it.
 */
const images = await startImages()
const homes: string[] = []
let configPath: string

beforeEach(() => {
  const home = mkdtempSync(join(tmpdir(), "image-service-"))
  homes.push(home)
  vi.stubEnv("HOME", home)
  for (const level of ["info", "warn", "error"] as const) vi.spyOn(console, level).mockReturnValue()
  images.respondWith("picture")
  configPath = join(home, ".brantlix/brantlix.json")
  mkdirSync(join(home, ".brantlix/agents"), { recursive: true })
  // Starts without a model or a provider. The test payloads that name no agent resolve to "main".
  write({ agents: { list: [{ id: "main" }, { id: "Work", name: "Work" }] } })
})
afterAll(() => {
  images.close()
  for (const home of homes) rmSync(home, { recursive: true })
})

/**
 * Replaces the whole file, so settings that an earlier save put there are gone afterwards.
 */
const write = (config: object) => writeFileSync(configPath, JSON.stringify(config))
const readDefaults = () => JSON.parse(readFileSync(configPath, "utf8")).agents.defaults

/**
 * The values need tidying on purpose: the URL ends with a slash, the model has its provider in
 * front, and the timeout has a fraction. The first test expects them back as "/v1", "painter" and
 * 45_000.
 */
const useService = () =>
  saveImageGenerationSettings({
    openAiRelayEnabled: true,
    openAiRelayBaseUrl: `${images.url}/v1/`,
    openAiRelayModel: "tessro-openai-image/painter",
    openAiRelayApiKey: "sk-pictures",
    timeoutMs: 45_000.7,
  })

test("a saved service generates an image, and its error is returned", async () => {
  expect(await useService()).toMatchObject({
    success: true,
    config: { primary: "tessro-openai-image/painter", fallbacks: [], timeoutMs: 45_000 },
    autoProviderFallback: false,
    agents: [
      { id: "main", configured: true },
      { name: "Work", configured: true },
    ],
    openAiRelay: { enabled: true, baseUrl: `${images.url}/v1`, model: "painter", apiKeyConfigured: true },
  })

  // Names no model, so the saved primary is used. The check of success also narrows the type,
  // which makes the result accessible below.
  const made = await testImageGeneration({ agentId: "Work", prompt: "A circle" })
  if (!made.success) throw new Error(made.error)
  const [image] = made.result.outputs
  expect(image).toMatchObject({ mimeType: "image/png", width: 1024, height: 1024, outputIndex: 0 })
  // The returned path must lead to a stored file with exactly the bytes of the picture.
  expect(readFileSync(image!.path).equals(redCircle)).toBe(true)
  // The server gets the bare model name and the saved key, and the size is the fixed one of the
  // test generation.
  expect(images.ordered.at(-1)).toMatchObject({
    authorization: "Bearer sk-pictures",
    body: { model: "painter", prompt: "A circle", size: "1024x1024" },
  })

  // An error during the generation comes back as a result with success false, whereas a failed
  // check beforehand rejects.
  images.respondWith({ status: 401, message: "This key was revoked" })
  expect(await testImageGeneration({})).toMatchObject({
    success: false,
    agentId: "main",
    error: expect.stringContaining("This key was revoked"),
  })
})

test("disabling the service clears the selected model, even another one, and keeps other settings", async () => {
  await useService()
  // A timeout of 0 is no valid time and removes the saved one. The model stays, since the payload
  // doesn't say whether the service is enabled.
  await saveImageGenerationSettings({ timeoutMs: 0 })
  expect(readDefaults().imageGenerationModel).toEqual({ primary: "tessro-openai-image/painter" })
  // The model is in its short form, a plain string, and belongs to another provider. Disabling the
  // service must remove it all the same, but keep the workspace beside it.
  write({ agents: { defaults: { imageGenerationModel: "google/painter", workspace: "~/w" } } })
  const { config, openAiRelay } = await saveImageGenerationSettings({ openAiRelayEnabled: false })
  expect(config).toEqual({ primary: null, fallbacks: [], timeoutMs: null })
  expect(openAiRelay).toMatchObject({ enabled: false, baseUrl: "", apiKeyConfigured: false })
  expect(readDefaults()).toEqual({ workspace: "~/w", mediaGenerationAutoProviderFallback: false })
})

test("a save that fails leaves the configuration unchanged", async () => {
  const before = readFileSync(configPath, "utf8")
  // The blank URL is rejected while the relay is being switched, which comes before the model
  // choice is written.
  const save = saveImageGenerationSettings({ openAiRelayEnabled: true, openAiRelayBaseUrl: " " })
  await expect(save).rejects.toThrow("relay base URL is required")
  expect(readFileSync(configPath, "utf8")).toBe(before)
  // Broken JSON must make the save fail at reading. Going on with an empty configuration would
  // overwrite what the user could still repair.
  writeFileSync(configPath, '{"agents": {')
  await expect(useService()).rejects.toThrow("is damaged")
  expect(readFileSync(configPath, "utf8")).toBe('{"agents": {')
})

// The rows follow the order of the checks: agent, model, form of the model reference, credentials.
// The last one also shows that "Google" is looked up and reported as "google".
test.each([
  [{ agentId: "gone" }, 'Agent "gone" not found'],
  [{}, "No image generation model configured. Set a primary model first."],
  [{ model: "painter" }, "Invalid image model ref"],
  [
    { agentId: "Work", model: "Google/painter" },
    'Agent "Work" is not authenticated for image provider "google". Add an API key or OAuth for this provider.',
  ],
])("testing the image generation with %j fails", async (payload, message) => {
  await expect(testImageGeneration(payload)).rejects.toThrow(message)
})

test("a model of an OpenAI account counts as the service", async () => {
  const providers = { openai: { baseUrl: "https://relay.example/v1" } }
  write({ models: { providers }, agents: { defaults: { imageGenerationModel: "openai/painter" } } })
  expect(await imageGenerationSettings()).toMatchObject({
    config: { primary: "openai/painter", fallbacks: [], timeoutMs: null },
    openAiRelay: { enabled: true, providerKey: "openai", model: "painter", apiKeyConfigured: false },
  })
  // The relay isn't selected here, because the chosen provider is "openai", and the default agent
  // has no credentials for the relay's own key.
  expect((await imageService.imageGenerationProviders()).providers).toMatchObject([
    { id: "tessro-openai-image", selected: false, configured: false, available: true },
  ])
})
