import i18next from "i18next"
import { beforeAll, expect, test } from "vitest"
import { formatRelativeTime, formatThousands } from "./format.ts"
import { initTranslations } from "./i18n.ts"

beforeAll(() => initTranslations("ru"))

const now = Date.UTC(2026, 5, 20, 12)
const ago = (seconds: number) => new Date(now - seconds * 1000)

test.each([
  [-30, "just now"],
  [59, "just now"],
  [90, "1 minute ago"],
  [2 * 3600, "2 hours ago"],
  [6 * 86_400, "6 days ago"],
  [8 * 86_400, ago(8 * 86_400).toLocaleDateString()],
])("a time %d seconds ago is shown as %j", async (seconds, text) => {
  await i18next.changeLanguage("en")
  expect(formatRelativeTime(ago(seconds), now)).toBe(text)
})

test.each([
  [59, "только что"],
  [5 * 60, "5 минут назад"],
  [2 * 3600, "2 часа назад"],
  [8 * 86_400, "12.06.2026"],
])("a time %d seconds ago is shown as %j in Russian", async (seconds, text) => {
  await i18next.changeLanguage("ru")
  expect(formatRelativeTime(ago(seconds), now)).toBe(text)
})

test.each([
  [1_234_567, "1,234,567"],
  ["1234.5678", "1,234.5678"],
  [-1234, "-1,234"],
  [-123, "-123"],
  [Number.NaN, ""],
  [null, ""],
  [0, "0"],
])("the number %j is shown as %j", (value, text) => {
  expect(formatThousands(value)).toBe(text)
})
