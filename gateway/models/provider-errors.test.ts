import { APICallError } from "@ai-sdk/provider"
import { expect, test } from "vitest"
import { toModelError } from "./provider-errors.ts"

const errorFor = (statusCode: number, message: string) =>
  toModelError(
    new APICallError({ message, statusCode, data: {}, url: "https://a.b", requestBodyValues: {} }),
    { name: "acme", secrets: [] },
  )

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
  "Request too large for model `large`: Limit 6000, Requested 12000",
  "Prompt 超长",
  "输入长度超过限制",
])("a request that is too long is known by the words: %s", message => {
  expect(errorFor(400, message)).toMatchObject({ kind: "context", message })
  // A limit for each minute reads alike, and passes.
  expect(errorFor(429, message).kind).toBe("busy")
})

test.each([
  "image exceeds 5 MB maximum",
  "max_tokens is too large: 99999",
  "You exceeded your current quota",
])("other limits are no reason to sum up the chat: %s", message =>
  expect(errorFor(400, message).kind).toBe("other"),
)

test.each([
  ["upstream_timeout", undefined, "silent", "timed out"],
  ["upstream_timeout", "UND_ERR_CONNECT_TIMEOUT", "unreachable", "nobody answers"],
  ["upstream_dns_error", "EAI_AGAIN", "unreachable", "Is this computer online?"],
  ["upstream_connection_error", "ECONNREFUSED", "unreachable", "does not accept"],
  ["upstream_connection_error", "ECONNRESET", "faulty", "broke before"],
])("what the application's proxy tells of a provider: %s, %s", (code, errorCode, kind, words) => {
  const responseBody = JSON.stringify({ code, errorCode, attempt: {} })
  const answer = {
    message: "",
    statusCode: 504,
    responseBody,
    url: "http://127.0.0.1",
    requestBodyValues: {},
  }
  const told = toModelError(new APICallError(answer), { name: "acme", secrets: [] })
  expect(told).toMatchObject({ kind, message: expect.stringContaining(words) })
  // The question stays, to be sent again.
  expect(told.code).toBe(code === "upstream_timeout" ? code : undefined)
})

test("a connection that breaks before an answer is no address that is wrong, nor one that is right", () => {
  const cause = Object.assign(new Error("read"), { code: "ECONNRESET" })
  const failure = new APICallError({ message: "", cause, url: "https://a.b", requestBodyValues: {} })
  expect(toModelError(failure, { name: "acme", secrets: [] })).toMatchObject({ kind: "faulty" })
})
