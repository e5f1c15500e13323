import i18next from "i18next"
import { expect, test } from "vitest"
import { rendererExtensions } from "../extensions/registry.ts"
import { changeLanguage, initTranslations } from "./i18n.ts"

test("Russian texts with a count exist for every plural form", async () => {
  await initTranslations("ru")
  const fallbacks = (count: number) =>
    i18next.t("settings:aiProviders.card.fallbacks", { count, names: "a, b" })
  expect([1, 2, 5].map(fallbacks)).toEqual(["Резерв: a, b", "Резерв (2): a, b", "Резерв (5): a, b"])
  const calls = (count: number) => i18next.t("chat:acp.toolGroupSummary", { count })
  expect([1, 3, 21].map(calls)).toEqual([1, 3, 21].map(count => `Вызовы инструментов: ${count}`))
})

test("an extension's Chinese texts don't remove Tessro's own", async () => {
  await initTranslations("en")
  const i18nResources = { zh: { common: { weather: "天气", sidebar: { newChat: "问天气" } } } }
  rendererExtensions.register({ id: "weather", i18nResources })
  await changeLanguage("zh")
  const texts = ["weather", "sidebar.newChat", "sidebar.skills", "settings:title"]
  expect(texts.map(key => i18next.t(key as "sidebar.skills"))).toEqual(["天气", "问天气", "技能", "设置"])
})
