import { expect, test } from "vitest"
import { parseObject } from "./parse-json.ts"

test.each([
  ['{\n  "a": 1,\n}', "line 3 column 1"],
  ['{\n  "key": sk-123, "other": "sk-456"\n}', "line 2 column 10"],
  ['{\n  "key": "sk-123" "other": "sk-456"\n}', "line 2 column 19"],
  ['{\n  "key": "sk-123"', "line 2 column 18"],
  ['{"provider":"acme","key":sk-123}', "line 1 column 26"],
  ['["sk-123"]', "line 1 column 1"],
])("parseObject names the position of the error in %j, but quotes nothing", (text, place) => {
  expect(() => parseObject(text)).toThrow(place)
  expect(() => parseObject(text)).not.toThrow(/sk-/)
})

test("parseObject accepts a byte order mark", () => {
  expect(parseObject('\uFEFF{"a":1}')).toEqual({ a: 1 })
})
