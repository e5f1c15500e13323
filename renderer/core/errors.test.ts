import { expect, test } from "vitest"
import { AppError, classifyAppError, describeAppError, toAppError } from "./errors.ts"

test.each([
  ["Unsupported host request: skills.fennorySearch", "CHANNEL_UNAVAILABLE"],
  ["Gateway request TIMED OUT", "TIMEOUT"],
  ["Status 429: too many requests", "RATE_LIMIT"],
  ["Request failed with status 401", "AUTH_INVALID"],
  ["fetch failed", "NETWORK"],
  ["Invalid gateway RPC method", "GATEWAY"],
  ["Invalid payload", "CONFIG"],
  ["", "UNKNOWN"],
])("the error message %j is classified as %s", (message, code) => {
  expect(classifyAppError(message)).toBe(code)
})

test("wrapping an AppError again keeps its code and cause, and merges the details", () => {
  const cause = new Error("boom")
  const first = new AppError("TIMEOUT", "boom", cause, { module: "skills", operation: "list" })
  const second = toAppError(first, { operation: "search" })
  expect(second).toMatchObject({
    code: "TIMEOUT",
    message: "boom",
    details: { module: "skills", operation: "search" },
  })
  expect(second.cause).toBe(cause)
  expect(toAppError("boom")).toMatchObject({ code: "UNKNOWN", message: "boom", cause: "boom" })
})

test.each([
  [new Error("The request timed out"), "Request timed out. Please retry."],
  [new AppError("NETWORK", "boom"), "Network error. Please verify connectivity and retry."],
  ["boom", "boom"],
  [new Error(), "Unexpected error occurred."],
])("%s is described as %j", (error, sentence) => {
  expect(describeAppError(error)).toBe(sentence)
})
