import { expect, test } from "vitest"
import { isCanonicalAccountId, normalizeAccountId } from "./channel-types.ts"

test.each([
  ["Bot_01", "bot_01"],
  ["wx 12.bot", "wx-12-bot"],
  [" --A  b!! ", "a-b"],
  ["!!!", "default"],
  ["Constructor", "default"],
  ["../..", "default"],
  [undefined, "default"],
  ["a".repeat(70), "a".repeat(64)],
])("the account id of %j is %s", (text, id) => {
  expect(normalizeAccountId(text)).toBe(id)
})

test("only an account id that is already normalised is canonical", () => {
  const ids = ["bot_01", "Bot_01", "a b", "-a", "__proto__", "", "a".repeat(65)]
  expect(ids.filter(isCanonicalAccountId)).toEqual(["bot_01"])
})
