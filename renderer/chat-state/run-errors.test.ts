/*
 * Checks which text an error is turned into, against the English locale itself, so rewording a
 * translation doesn't break the cases.
 */
import i18next from "i18next"
import { beforeAll, expect, test } from "vitest"
import chat from "../locales/en/chat.json" with { type: "json" }
import { runErrorText } from "./run-errors.ts"

beforeAll(() => i18next.init({ lng: "en", resources: { en: { chat } } }))

const { contextLimit, insufficientBalance } = chat.runError

// An expected `undefined` means that the error comes back unchanged. "context_length_exceeded, and
// rate limit reached" matches an overflow pattern, but the rate limit in it rules that out.
test.each([
  ["This model's maximum context length is 8192 tokens", contextLimit],
  ["Your request of 9000 tokens exceeded the model's context window", contextLimit],
  ["Input token count (2000000) exceeds the maximum", contextLimit],
  ["对话内容过长", contextLimit],
  ["context_length_exceeded, and rate limit reached", undefined],
  ["Context overflow: mid-turn precheck failed", undefined],
  ["Error: insufficient_quota", insufficientBalance],
  [new Error("You have run out of credits"), insufficientBalance],
  ["算力余额不足", insufficientBalance],
  [new Error("The model is not loaded"), "The model is not loaded"],
  [null, ""],
])("explains a known run error and keeps any other: %s", (error, text) =>
  expect(runErrorText(error)).toBe(text ?? error),
)
