import { expect, test } from "vitest"
import { Selection } from "./selection.ts"

const extend = true

test("a click selects one entry, with Shift a range, and with Ctrl it toggles the entry", () => {
  const selection = new Selection(6)
  selection.select(3)
  selection.select(1, extend)
  expect(selection.indices).toEqual([1, 2, 3])
  selection.select(5, extend)
  expect(selection.indices).toEqual([3, 4, 5])
  selection.select(0, false, true)
  selection.select(4, false, true)
  expect(selection.indices).toEqual([0, 3, 5])
  selection.select(2)
  expect(selection.indices).toEqual([2])
  selection.select(-1)
  expect(selection.indices).toEqual([])
})
