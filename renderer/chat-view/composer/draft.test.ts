import { expect, test, vi } from "vitest"
import {
  getDraft,
  holdsSentText,
  removeSentDraft,
  restoreReturnedPrompt,
  returnPrompt,
  setDraft,
} from "./draft.ts"

vi.mock("../../core/persistent-storage.ts", () => ({
  readPersistent: async () => undefined,
  writePersistent: async () => {},
}))

test("a returned prompt is recognised by the text it was sent as, until it is changed", () => {
  returnPrompt({ sessionKey: "a", text: "/report  Go", attachments: [], sentText: "/skill report Go" })
  restoreReturnedPrompt("a")
  expect(holdsSentText("/skill report Go")).toBe(true)
  setDraft({ text: "/report  Go on" })
  expect(holdsSentText("/skill report Go")).toBe(false)
  setDraft({ text: "Hello " })
  expect(holdsSentText("Hello")).toBe(true)
})

test.each([
  ["Go on", " on"],
  ["No", "No"],
])("if the draft is %j when sending ends, %j is left in it", (text, rest) => {
  const sent = { ...getDraft(), text: "Go" }
  setDraft({ text })
  removeSentDraft(sent)
  expect(getDraft().text).toBe(rest)
})
