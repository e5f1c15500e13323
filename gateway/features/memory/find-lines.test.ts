import { expect, test } from "vitest"
import { findLines } from "./find-lines.ts"

const texts = [
  "Anna's birthday is on the 3rd of May",
  "The printer needs A4 with 10 mm margins",
  "The invoices go out on the last working day",
  "我的猫叫咪咪,喜欢吃鱼",
  "他在上海工作",
  "飼っている犬の名前はポチです",
  "会議は毎週月曜日の朝です",
  "고양이는 이름이 나비이다",
  "Кошку зовут Мурка",
  "Die Größe der Schuhe ist 42, der Kaffee schwarz",
  "แมวของฉันชื่อส้ม",
]

test.each([
  ["When does Anna have her birthdays?", 0],
  ["printers", 1],
  ["invoice", 2],
  ["猫的名字是什么", 3],
  ["上海市", 4],
  ["犬の名前は何ですか", 5],
  ["月曜日", 6],
  ["고양이 이름은", 7],
  ["как зовут мою кошка", 8],
  ["CAFÉ schuh GROSSE Größe", 9],
  ["ชื่อแมว", 10],
])("findLines finds the right line for: %s", async (query, expected) => {
  const lines = texts.map((text, number) => ({ path: "MEMORY.md", number, text }))
  expect((await findLines(query, lines))[0]?.number).toBe(expected)
})

test("findLines ignores lines without a common word, and weights rare words more", async () => {
  const lines = texts.map((text, number) => ({ path: "MEMORY.md", number, text }))
  expect(await findLines("skyscraper 飛行機 ?", lines)).toEqual([])
  expect((await findLines("the printer", lines)).map(({ number }) => number)).toEqual([1])
})
