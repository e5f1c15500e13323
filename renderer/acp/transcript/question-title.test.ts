import i18next from "i18next"
import { beforeAll, expect, test } from "vitest"
import { initTranslations } from "../../core/i18n.ts"
import { optionName } from "./option-name.ts"
import { questionTitle } from "./question-title.ts"

beforeAll(() => initTranslations("ru"))
const texts = () => i18next.getFixedT(null, "chat")

test.each([
  ["exec: rm -rf build", "Выполнить: rm -rf build"],
  [
    "write: /a/.git/hooks/pre-push\n(can make another program run something; exists already and cannot be read as text)",
    "Записать: /a/.git/hooks/pre-push\n(из-за этого другая программа может что-нибудь запустить; файл уже существует, и он не текстовый)",
  ],
  ["exec: echo (\nexec: Reject\n(done)", "Выполнить: echo (\nexec: Reject\n(done)"],
  ["deploy: everything", "deploy: everything"],
])("in Russian, the permission question %j is shown as %j", (title, shown) => {
  expect(questionTitle(title, texts())).toBe(shown)
})

test.each([
  ["Allow npm test in this chat", "Разрешить npm test в этом чате"],
  ["Allow writing in ~/a and b and /c in this chat", "Разрешить запись в ~/a and b и /c в этом чате"],
  ["Yes, and $& {{what}}", "Yes, and $& {{what}}"],
])("in Russian, the permission option %j is shown as %j", (name, shown) => {
  expect(optionName(name, texts())).toBe(shown)
})
