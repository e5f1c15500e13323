import i18next from "i18next"
import { expect, test } from "vitest"
import { startTexts } from "./i18n.ts"

test("a counted text stays Russian for every number", async () => {
  await startTexts("ru")
  const fallbacks = (count: number) =>
    i18next.t("settings:aiProviders.card.fallbacks", { count, names: "a, b" })
  expect([1, 2, 5].map(fallbacks)).toEqual(["Резерв: a, b", "Резерв (2): a, b", "Резерв (5): a, b"])
})
