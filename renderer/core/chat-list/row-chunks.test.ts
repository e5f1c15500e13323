import { expect, test } from "vitest"
import { splitIntoChunks } from "./row-chunks.ts"

const rows = (count: number) => Array.from({ length: count }, (_, index) => count - index)

test("a new row at the top leaves the chunks below it unchanged", () => {
  const [before, after] = [splitIntoChunks(rows(90)), splitIntoChunks(rows(91))]
  expect(after.flatMap(({ chunk }) => chunk)).toEqual(rows(91))
  expect(after.slice(1)).toEqual(before.slice(1))
  expect(after[0]?.position).toBe(before[0]?.position)
})
