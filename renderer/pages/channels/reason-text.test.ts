import i18next from "i18next"
import { expect, test } from "vitest"
import { initTranslations } from "../../core/i18n.ts"
import english from "../../locales/extra/en.json"
import { reasonText } from "./reason-text.ts"

const sources = import.meta.glob<string>("../../../{gateway,main}/features/channels/**/*.ts", {
  eager: true,
  import: "default",
  query: "?raw",
})

test("each reason that has a translation still occurs in the code", () => {
  const code = Object.entries(sources).flatMap(([path, text]) => (path.includes(".test.") ? [] : text))
  const isInCode = (part: string) => code.some(text => text.includes(part))
  const reasons = Object.values(english.channels.reasons)
  // This text comes from Telegram itself.
  expect(reasons.filter(text => !text.split(/{{\w+}}/).every(isInCode))).toEqual(["Unauthorized"])
})

test("known reasons are translated, and names within them are kept", async () => {
  await initTranslations("ru")
  const cases = {
    "Connection error: No connection to Telegram": "Ошибка соединения: Нет соединения с Telegram",
    "Telegram can't be reached (ECONNREFUSED)": "Не удается связаться с Telegram (ECONNREFUSED)",
    "botToken is missing": "Не заполнено: botToken",
    "Telegram: Too Many Requests": "Telegram: Too Many Requests",
  }
  expect(Object.keys(cases).map(reasonText)).toEqual(Object.values(cases))
  await i18next.changeLanguage("en")
  expect(Object.keys(cases).map(reasonText)).toEqual(Object.keys(cases))
})
