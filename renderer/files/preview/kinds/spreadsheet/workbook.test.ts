import { utils, write } from "@e965/xlsx"
import { expect, test, vi } from "vitest"
import { cellText, columnLetters } from "./cell-text.ts"
import { openWorkbook } from "./workbook.ts"

function workbookOf(...sheets: unknown[][][]): Uint8Array {
  const workbook = utils.book_new()
  for (const rows of sheets) utils.book_append_sheet(workbook, utils.aoa_to_sheet(rows, { UTC: true }))
  return write(workbook, { type: "buffer", bookType: "xlsx" })
}

test.each(["Asia/Tokyo", "America/New_York"])("in %s a date shows its own day", zone => {
  vi.stubEnv("TZ", zone)
  const { page } = openWorkbook(workbookOf([[new Date(Date.UTC(2026, 2, 12)), true, 12, 0.1 + 0.2, "x"]]))
  expect(page(0, 0)).toEqual([["2026-03-12", "TRUE", "12", "0.3", "x"]])
})

test("rows come by the page, and blank ones are left out", () => {
  const rows = Array.from({ length: 450 }, (_, index) => [index])
  const { sheets, page } = openWorkbook(workbookOf([...rows, [], ["last", null, "end"]], []))
  expect(sheets).toEqual([
    { name: "Sheet1", rowCount: 451, columnCount: 3 },
    { name: "Sheet2", rowCount: 0, columnCount: 0 },
  ])
  expect(page(0, 2)).toHaveLength(51)
  expect(page(0, 2).slice(-2)).toEqual([["449"], ["last", "", "end"]])
})

test("a table in plain text keeps its letters, in UTF-8 as in the old encoding", () => {
  const text = "Name\tGröße\n"
  for (const bytes of [new TextEncoder().encode(text), Buffer.from(text, "latin1")]) {
    expect(openWorkbook(bytes).page(0, 0)).toEqual([["Name", "Größe"]])
  }
})

test("damaged files are refused", () => {
  const whole = workbookOf([["a"]])
  for (const damaged of [whole.subarray(0, whole.length / 2), new Uint8Array(3000), new Uint8Array()]) {
    expect(() => openWorkbook(damaged)).toThrow()
  }
})

test("columns are named as spreadsheets do", () => {
  expect([0, 25, 26, 701, 702].map(columnLetters)).toEqual(["A", "Z", "AA", "ZZ", "AAA"])
  expect(cellText(null)).toBe("")
})
