import { expect, test } from "vitest"
import { ownWords } from "./own-words.ts"

test.each([
  ["好了吗？", "已在此处停止。"],
  ["まだですか", "ここで停止しました。"],
  ["Готово?", "Здесь меня остановили."],
  ["Вже готово? Я чекаю і чекаю", "I was stopped here."],
  ["Fertig?", "I was stopped here."],
])("whoever writes %s hears of a stop in a language that they read", (text, told) => {
  expect(ownWords({ id: "1", sender: { id: "42" }, to: "42", text }).wasStopped).toBe(told)
})
