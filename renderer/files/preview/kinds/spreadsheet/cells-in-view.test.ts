import { expect, test } from "vitest"
import { cellsInView } from "./cells-in-view.ts"

const size = { rowCount: 200, rowHeight: 25, columnStarts: Array.from({ length: 101 }, (_, i) => i * 100) }
const view = { scrollTop: 0, scrollLeft: 0, clientWidth: 500, clientHeight: 600 }

test("the rendered range has a margin around the visible cells and ends with the sheet", () => {
  expect(cellsInView(view, size)).toEqual({ firstRow: 0, endRow: 40, firstColumn: 0, endColumn: 7 })
  expect(cellsInView({ ...view, scrollTop: 2500, scrollLeft: 5050 }, size)).toEqual({
    firstRow: 90,
    endRow: 140,
    firstColumn: 48,
    endColumn: 58,
  })
  expect(cellsInView({ ...view, scrollTop: 4400, scrollLeft: 9500 }, size)).toMatchObject({
    endRow: 200,
    endColumn: 100,
  })
})
