import { afterAll, beforeEach, expect, test, vi } from "vitest"
import { type ScriptedResponse, startProvider } from "../../gateway/testing/provider.ts"
import { logger } from "../core/logger.ts"
import { validateApiKey } from "./check-key.ts"

const provider = await startProvider({ status: 200, message: "" })
afterAll(() => provider.close())

const key = "sk-marked-0123456789"
const log = vi.fn()
beforeEach(() => {
  provider.requests.length = 0
  log.mockClear()
  vi.spyOn(logger, "info").mockImplementation(log)
  for (const vendor of ["OPENROUTER", "GOOGLE", "ANTHROPIC"]) {
    vi.stubEnv(`TESSRO_${vendor}_URL`, `${provider.url}/${vendor.toLowerCase()}`)
  }
})

const json = (status: number, body: object): ScriptedResponse => ({
  status,
  message: JSON.stringify(body),
  headers: { "content-type": "application/json" },
})
const good = json(200, { data: [] })
const missing = json(404, { message: "no such page" })
const noModel = json(400, { error: { message: "The model does not exist" } })
const noDeployment = json(404, { error: { message: "The API deployment does not exist" } })
const noList = json(403, { error: { message: "Missing scopes: api.model.read" } })
const notThisOne = json(401, {
  error: { message: "key not allowed to access model. It can only access 'gpt'" },
})
const noAddress = json(200, { error: "Unexpected endpoint or method. (GET /models)" })
const otherOrigin = provider.url.replace("127.0.0.1", "localhost")
const moved = { status: 301, message: "", headers: { location: `${otherOrigin}/v1/models` } }
const own = (
  path: string,
  apiProtocol?: "openai-completions" | "openai-responses" | "anthropic-messages",
) => ({
  baseUrl: provider.url + path,
  apiProtocol,
})

test.each([
  ["custom", own("/v1/"), [good], ["/v1/models?limit=1"]],
  ["custom", own("/v1/chat/completions"), [missing, noModel], ["/v1/models?limit=1", "/v1/chat/completions"]],
  ["custom", own("/v1"), [noList, noDeployment], ["/v1/models?limit=1", "/v1/chat/completions"]],
  ["custom", own("/v1"), [noList, notThisOne], ["/v1/models?limit=1", "/v1/chat/completions"]],
  ["custom", own("", "anthropic-messages"), [noList, notThisOne], ["/v1/models?limit=1", "/v1/messages"]],
  ["custom", own("/v1", "openai-responses"), [missing, noModel], ["/v1/models?limit=1", "/v1/responses"]],
  ["custom", own("", "anthropic-messages"), [missing, noModel], ["/v1/models?limit=1", "/v1/messages"]],
  ["anthropic", {}, [good], ["/anthropic/v1/models?limit=1"]],
  ["google", {}, [good], [`/google/models?pageSize=1&key=${key}`]],
  ["openrouter", {}, [good], ["/openrouter/auth/key"]],
  ["openrouter", own("/openrouter/"), [good], ["/openrouter/auth/key"]],
  ["openrouter", own("/relay/v1"), [good], ["/relay/v1/models?limit=1"]],
  ["ollama", own("/v1", "openai-completions"), [missing], []],
] as const)("a valid key of %s with %o is accepted", async (vendor, options, script, asked) => {
  provider.play(...script)
  expect(await validateApiKey(vendor, ` ${key} `, options)).toMatchObject({ valid: true })
  expect(provider.requests.map(({ url }) => url)).toEqual(asked)
  expect(JSON.stringify(log.mock.calls)).not.toContain(key)
})

const refused = (error: string) => ({ valid: false, authFailure: true, error })
test.each([
  [[json(401, { error: { message: `Wrong key ${key}` } })], refused("Wrong key sk-m***6789")],
  [[json(403, {})], refused("Invalid API key")],
  [[json(400, { error: { code: "invalid_api_key" } })], refused("Invalid API key (invalid_api_key)")],
  [[json(400, { message: "认证失败" })], refused("认证失败")],
  [[json(429, { message: "slow down" })], { valid: true }],
  [[missing, json(500, { message: "broken" })], { valid: false, error: "broken" }],
  [[noAddress, noAddress], { valid: false, obstacle: "noService" }],
  [[missing, json(404, {})], { valid: false, obstacle: "noService" }],
  [[moved, json(401, {})], { error: expect.stringContaining(`redirects to ${otherOrigin}.`) }],
] as const)("checking a key interprets the responses %o", async (script, result) => {
  provider.play(...script)
  expect(await validateApiKey("custom", key, own("/v1"))).toMatchObject(result)
  expect(provider.requests).toHaveLength(script.length)
})

test("a key that can't be checked gets a reason", async () => {
  expect(await validateApiKey("openai", "  ")).toEqual({ valid: false, error: "API key is required" })
  expect(await validateApiKey("custom", "sk-ma…789", own("/v1"))).toEqual(
    refused("It contains a character that no key has. Copy it again."),
  )
  expect(await validateApiKey("custom", key)).toMatchObject({ error: expect.stringContaining("Base URL") })
  expect(await validateApiKey("custom", key, { baseUrl: "http://127.0.0.1:2/v1" })).toEqual({
    valid: false,
    error: "Connection error: Could not connect to model provider",
  })
  expect(await validateApiKey("custom", key, { baseUrl: "no address" })).toMatchObject({
    valid: false,
    error: expect.stringContaining("Connection error: Invalid URL"),
  })
  expect(JSON.stringify(log.mock.calls)).not.toContain(key)
})
