import { expect, test } from "vitest"
import { stripEmphasis } from "./strip-emphasis.ts"

test.each([
  ["**Note:** the **5 €** plan", "Note: the 5 € plan"],
  ["这是**重点**。", "这是重点。"],
  ["**Run `npm test`** for `2 ** 3 ** 2`", "Run `npm test` for `2 ** 3 ** 2`"],
  ["**Don`t** stop", "Don`t stop"],
  ["x = a**2 + b**2, 2 ** 3 ** 2, (1 + r)**(1/12) - (1 + s)**(1/4)", undefined],
  ["f(**one, **two) in src/**/*.ts", undefined],
  ["**/build/**\n**/*.log", undefined],
  ['5 €**, 3 €**, "**" and "**"', undefined],
  ["`**bold**`\n  ```\n  **kept**\n  ```", undefined],
])("stripEmphasis removes only asterisks around words: %s", (text, expected = text) =>
  expect(stripEmphasis(text)).toBe(expected),
)
