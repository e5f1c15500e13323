import i18next from "i18next"
import { expect, test } from "vitest"
import en from "../locales/en/chat.json"
import { setChat } from "./chat-store.ts"
import {
  chatErrorText,
  clearLegacyCreditError,
  isCreditError,
  isOutdatedCreditError,
} from "./credit-errors.ts"

await i18next.init({ lng: "en", resources: { en: { chat: en } } })

const platform = "agent:main:session-1"
const other = "agent:main:session-2"
setChat({
  sessions: [
    { key: platform, model: "custom-lumarixa/large" },
    { key: other, model: "openai/gpt-5.5" },
  ],
})

test("only errors of the platform's models count as a lack of platform credit", () => {
  const error = "insufficient_quota: see your plan"
  expect([isCreditError(error, platform), isCreditError(error, other)]).toEqual([true, false])
  expect(chatErrorText(error, platform)).toBe(en.runError.insufficientBalance)
  expect(chatErrorText(error, other)).toBe(error)
  expect(chatErrorText("context_length_exceeded", other)).toBe(en.runError.contextLimit)
})

test("a stored out-of-credit error is settled once the balance has risen", () => {
  const failed = { role: "assistant", timestamp: Date.now() - 1000 }
  expect(isOutdatedCreditError(failed, "out of credit", platform)).toBe(false)
  clearLegacyCreditError()
  expect(isOutdatedCreditError(failed, "out of credit", platform)).toBe(true)
  expect(isOutdatedCreditError(failed, "out of credit", other)).toBe(false)
  expect(
    isOutdatedCreditError({ role: "assistant", timestamp: Date.now() + 1000 }, "out of credit", platform),
  ).toBe(false)
})
