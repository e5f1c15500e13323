import { APICallError } from "@ai-sdk/provider"
import { expect, onTestFinished, test, vi } from "vitest"
import { toModelError } from "./provider-errors.ts"

type Answer = { code?: string; url?: string; metadata?: object; signin_url?: string }
const errorFor = (statusCode: number, message: string, answer: Answer = {}) => {
  const { url = "https://a.b", ...more } = answer
  const failure = { message, statusCode, responseBody: JSON.stringify({ error: { message, ...more } }), url }
  return toModelError(new APICallError({ ...failure, data: {}, requestBodyValues: {} }), {
    name: "acme",
    secrets: [],
    model: "large",
    adviceWhenGone: "choose another",
  })
}

test.each([
  "This model's maximum context length is 100000 tokens. However, your messages resulted in 300000 tokens.",
  "Your input exceeds the context window of this model. Please adjust your input and try again.",
  "prompt is too long: 300000 tokens > 200000 maximum",
  "input length and `max_tokens` exceed context limit: 190000 + 32768 > 200000",
  "The input token count (1200000) exceeds the maximum number of tokens allowed (1048576).",
  "This model's maximum prompt length is 131072 but the request contains 300000 tokens.",
  "Invalid request: Your request exceeded model token limit: 131072 (requested: 300000)",
  "<400> InternalError.Algo.InvalidParameter: Range of input length should be [1, 129024]",
  "length of prompt_tokens (300000) must be less than max_seq_len (131072).",
  "The decoder prompt (length 300000) is longer than the maximum model length of 32768.",
  "the request exceeds the available context size. try increasing the context size",
  "Prompt exceeds max length",
  "Input length 240000 exceeds the maximum length 229376. Request id: 1",
  "Request too large for model `large`: Limit 6000, Requested 12000",
  "Input validation error: `inputs` tokens + `max_new_tokens` must be <= 4096. Given: 9000 `inputs` tokens",
  "Request prompt exceeds the KV memory budget: input_len=40000.",
  "Prompt 超长",
  "输入长度超过限制",
])("a prompt that is too long is recognised by: %s", message => {
  expect(errorFor(400, message)).toMatchObject({ kind: "context", message })
  // A rate limit has a similar message, but is transient, unless a single request exceeds it.
  expect(errorFor(429, message).kind).toBe(message.startsWith("Request too large") ? "context" : "busy")
})

test.each([
  "registry.ollama.ai/library/gemma3:4b does not support tools",
  "Function calling is not enabled for models/gemma-3-27b-it",
  "Function call is not supported for this model.",
  "`tool calling` is not supported with this model",
  "tools param requires --jinja flag",
  "Unable to generate parser for this template.",
  "Please launch the api_server with --tool-call-parser if you want to use tool calling.",
  "huggingface does not support parameters: ['tools', 'tool_choice'], for model=large.",
])("missing tool support is recognised by: %s", message =>
  expect(errorFor(400, message).kind).toBe("no tools"),
)

test.each([
  "image exceeds 5 MB maximum",
  "max_tokens is too large: 99999",
  "max_tokens exceeds server limit (4096)",
  "You exceeded your current quota",
  "The prompt exceeds the allowed number of images",
])("other limits don't trigger compaction: %s", message => expect(errorFor(400, message).kind).toBe("other"))

test.each([
  ["Large is busy", "Large is busy"],
  ['{"error":{"message":"Large is busy"}}', "Large is busy"],
  ["<html>Bad gateway</html>", "Provider returned error"],
])("the reason is extracted from the raw error that OpenRouter passes on: %s", (raw, reason) =>
  expect(errorFor(429, "Provider returned error", { metadata: { raw } }).message).toMatch(`429: ${reason}`),
)

test.each<[number, string, string?]>([
  [
    500,
    `error parsing tool call: raw='{"content":"Why a prompt is too long' err=unexpected end of JSON input`,
  ],
  [500, "Failed to parse input at pos 12: <tool_call>write: the context window"],
  [500, "The model produced output that does not match the expected peg-native format"],
  [400, "Failed to call a function.", "tool_use_failed: <function=write>the context window"],
])("an invalid tool call isn't mistaken for a prompt that is too long: %d, %s", (status, message, code) =>
  expect(errorFor(status, message, { code }).kind).toBe("unfinished"),
)

test.each([
  ["upstream_timeout", undefined, "silent", "timed out"],
  ["upstream_timeout", "UND_ERR_CONNECT_TIMEOUT", "unreachable", "nobody answers"],
  ["upstream_dns_error", "EAI_AGAIN", "unreachable", "Is this computer online?"],
  ["upstream_connection_error", "ECONNREFUSED", "unreachable", "does not accept"],
  ["upstream_connection_error", "ECONNRESET", "faulty", "broke before"],
])(
  "an error of the application's proxy gets the right kind and text: %s, %s",
  (code, errorCode, kind, words) => {
    const responseBody = JSON.stringify({ code, errorCode, attempt: {} })
    const answer = {
      message: "",
      statusCode: 504,
      responseBody,
      url: "http://127.0.0.1",
      requestBodyValues: {},
    }
    const modelError = toModelError(new APICallError(answer), { name: "acme", secrets: [] })
    expect(modelError).toMatchObject({ kind, message: expect.stringContaining(words) })
    // This code makes the page keep the prompt for a retry.
    expect(modelError.code).toBe(code === "upstream_timeout" ? code : undefined)
  },
)

test("a connection that breaks before the response counts as a server error, not as unreachable", () => {
  const cause = Object.assign(new Error("read"), { code: "ECONNRESET" })
  const failure = new APICallError({ message: "", cause, url: "https://a.b", requestBodyValues: {} })
  expect(toModelError(failure, { name: "acme", secrets: [] })).toMatchObject({ kind: "faulty" })
})

test.each<[string, string?]>([
  ["You exceeded your current quota, please check your plan and billing details.", "insufficient_quota"],
  ["Budget has been exceeded! Current cost: 10.2, Max budget: 10.0", "429"],
  ["ExceededBudget: User=a over budget. Spend=10.2, Budget=10.0", "429"],
  ["You exceeded your current quota.\n* Quota exceeded for metric: requests, limit: 0, model: pro"],
  ["You exceeded your current quota.", "GenerateRequestsPerDayPerProjectPerModel-FreeTier"],
  ["Rate limit exceeded: free-models-per-day. Add 10 credits to unlock 1000 free model requests per day"],
  ["usage limit exceeded, 5-hour usage limit reached for Token Plan (2056)"],
  ["You have exceeded the 5-hour usage quota. It will reset at 2027-01-02 03:00:00 +0800 CST."],
  ["The usage limit has been reached", "usage_limit_reached"],
  ["Weekly/Monthly Limit Exhausted. Your limit will reset at 2027-01-04 00:00:00"],
  ["余额不足或无可用资源包,请充值。", "1113"],
  ["Your account request reached organization TPD rate limit, current: 1500000, limit: 1500000"],
])("an exhausted quota isn't a transient rate limit: %s", (message, code) =>
  expect(errorFor(429, message, { code }).kind).toBe("other"),
)

test.each<[string, number?, string?]>([
  ["Rate limit reached on tokens per min (TPM): Limit 30000, Used 29000. Please try again in 1.5s.", 1500],
  ["Rate limit reached on requests per day (RPD): Limit 200, Used 200. Please try again in 7m12s.", 432_000],
  ["You exceeded your current quota.\n* limit: 5, model: pro\nPlease retry in 6.1s.", 6100],
  ["Requests have exceeded the token rate limit. Please retry after 20 seconds.", 20_000],
  ["Allocated quota exceeded, please increase your quota limit.", undefined, "insufficient_quota"],
  ["Try again in 8s. Fallback to small was skipped because the caller is over budget for it.", 8000],
])("a rate limit is transient, with the pause that the provider names: %s", (message, retryAfterMs, code) =>
  expect(errorFor(429, message, { code })).toMatchObject({ kind: "busy", retryAfterMs }),
)

test.each<[number, string, boolean]>([
  [404, "model: large", true],
  [400, "Model Not Exist", true],
  [404, "No models loaded. Please load a model in the developer page.", false],
  [404, "No static resource chat/completions.", false],
  [400, "`temperature` is no longer supported by the model large", false],
])(
  "the advice to choose another model is given only if the model is gone: %d, %s",
  (status, message, isGone) =>
    expect(errorFor(status, message).message.endsWith("If the model is gone, choose another")).toBe(isGone),
)

test.each([
  ["Invalid token", "refused"],
  ["Your API key does not have permission to use the specified resource.", "refused"],
  ["Sorry, your account balance is insufficient", "other"],
  ["Your newly created team doesn't have any credits or licenses yet.", "other"],
  ["Country, region, or territory not supported", "other"],
  ["Request not allowed", "other"],
  ["Project `p` does not have access to model `large`", "other"],
  ["The requested model 'large' is not available for this API key", "other"],
  ["The requested model 'large' is not in the allowed models for this customer.", "other"],
  ["key not allowed to access model. This key can only access models=['small']", "other"],
  ['large requires moderation. Your input was flagged for "violence".', "other"],
])("whether a 403 rejects the API key depends on its message: %s", (message, kind) =>
  expect(errorFor(403, message).kind).toBe(kind),
)

test.each([
  [500, "llama runner process has terminated: exit status 2", "faulty"],
  [500, "unexpected server status: llm server loading model", "busy"],
  [503, "upstream retry budget exceeded", "busy"],
  [424, "Request failed during generation: Server error: transport error", "faulty"],
  [501, "The model does not support Chat Completions API", "other"],
])("whether a server's own error is transient: %d, %s", (status, message, kind) =>
  expect(errorFor(status, message)).toMatchObject({ kind, message: `acme answered ${status}: ${message}` }),
)

test("the reason is extracted from errors of Python's FastAPI", () => {
  const failure = {
    message: "",
    statusCode: 503,
    responseBody: '{"detail":"Model is loading"}',
    url: "https://a.b",
  }
  const error = toModelError(new APICallError({ ...failure, requestBodyValues: {} }), {
    name: "acme",
    secrets: [],
  })
  expect(error.message).toBe("acme answered 503: Model is loading")
})

test.each<[number, string, RegExp, Answer?]>([
  [401, "unauthorized", /run "ollama signin" in a terminal/, { signin_url: "https://a.b" }],
  [407, "Log in to read large", /the proxy refused the login/],
  [400, "API key not valid. Please pass a valid API key.", /refused the API key/],
  [429, "Quota exceeded, limit: 0\nPlease retry in 6.1s.", /^acme answered 429: Quota exceeded, limit: 0$/],
])("the error message says what helps: %d, %s", (status, message, words, answer) =>
  expect(errorFor(status, message, answer).message).toMatch(words),
)

test.each([
  [403, "https://api.openai.com/v1/responses", "blocks this network"],
  [403, "https://relay.example/v1/responses", "refused the API key"],
  [401, "https://api.openai.com/v1/responses", "refused the API key"],
])("an HTML response with %d from %s means that it %s", (statusCode, url, words) => {
  const page = {
    message: "",
    statusCode,
    responseBody: "<html>Access denied</html>",
    url,
    requestBodyValues: {},
  }
  expect(toModelError(new APICallError(page), { name: "acme", secrets: [] }).message).toContain(words)
})

test("a 403 page for a server in the local network is attributed to the proxy", () => {
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.stubEnv("HTTP_PROXY", "http://10.0.0.9:3128")
  vi.stubEnv("NO_PROXY", "localhost,10.0.0.2")
  const errorOf = (host: string, statusCode = 403) => {
    const url = `http://${host}:11434/v1/chat/completions`
    const page = { message: "", statusCode, responseBody: "<html>Denied</html>", url, requestBodyValues: {} }
    return toModelError(new APICallError(page), { name: "Ollama", secrets: [] })
  }
  expect(errorOf("10.0.0.1").message).toContain("Bypass Rules")
  expect(errorOf("10.0.0.1", 503).kind).toBe("busy")
  for (const host of ["10.0.0.2", "203.0.113.5"])
    expect(errorOf(host).message).toContain("refused the API key")
})
