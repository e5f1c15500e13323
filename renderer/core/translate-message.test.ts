import i18next from "i18next"
import { expect, test } from "vitest"
import english from "../locales/extra/en.json"
import { initTranslations } from "./i18n.ts"
import { translateMessage } from "./translate-message.ts"

const sources = import.meta.glob<string>(
  [
    "../../{common,gateway,main,shell,renderer/chat-state}/**/*.ts",
    "../files/**/*.{ts,tsx}",
    "../../{gateway,resources}/**/SKILL.md",
  ],
  { eager: true, import: "default", query: "?raw" },
)

test("each message that has a translation still occurs in the code", () => {
  const code = Object.entries(sources)
    .flatMap(([path, text]) => (path.includes(".test.") ? [] : text))
    .join()
    // Joins long sentences, which the code concatenates from several lines.
    .replace(/["`] \+\s+["`]/g, "")
  const isWritten = (reason: string) => {
    const parts = reason.split(/{{\w+}}/).map(part => RegExp.escape(part.replaceAll("\n", "\\n")))
    return new RegExp(parts.join(String.raw`\$\{[^}]+\}`)).test(code)
  }
  const { reasons, acp } = english.chat
  const known = [reasons, acp.doubts, english.setup.reasons, english.skills.descriptions].flatMap(texts =>
    Object.values(texts),
  )
  expect(known.filter(reason => !isWritten(reason))).toEqual([])
})

test("known messages are translated, and texts from others within them are kept", async () => {
  await initTranslations("ru")
  const cases = {
    "Acme refused the API key (401): No such key:\n$t(x) {{name}} $&":
      "Acme не принимает API-ключ (401): No such key:\n$t(x) {{name}} $&",
    "Acme could not be reached: it does not accept the connection":
      "Не удалось связаться с Acme: сервер не принимает соединение",
    "The provider of this chat's model moon is gone: choose another model in this chat, or add the provider in Settings":
      "Провайдера модели moon, выбранной в этом чате, больше нет: выберите в этом чате другую модель или добавьте провайдера в настройках",
    "Acme answered 404: model: moon. If the model is gone, choose another model in this chat":
      "Acme сообщает об ошибке 404: model: moon. Если этой модели больше нет, выберите в этом чате другую модель",
    "This model's maximum context length is 8192 tokens":
      "This model's maximum context length is 8192 tokens",
    "The server answered you: no": "The server answered you: no",
  }
  expect(Object.keys(cases).map(translateMessage)).toEqual(Object.values(cases))
  await i18next.changeLanguage("en")
  expect(Object.keys(cases).map(translateMessage)).toEqual(Object.keys(cases))
})
