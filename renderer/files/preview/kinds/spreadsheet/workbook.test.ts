import { CFB, utils, write } from "@e965/xlsx"
import { expect, test, vi } from "vitest"
import { cellText, columnLetters } from "./cell-text.ts"
import { readSheets } from "./read-sheets.ts"
import { openWorkbook } from "./workbook.ts"

function workbookOf(...sheets: unknown[][][]): Uint8Array {
  const workbook = utils.book_new()
  for (const rows of sheets) utils.book_append_sheet(workbook, utils.aoa_to_sheet(rows, { UTC: true }))
  return write(workbook, { type: "buffer", bookType: "xlsx" })
}

const textsOf = async (bytes: Uint8Array) => (await openWorkbook(bytes)).page(0, 0).map(({ texts }) => texts)

test.each(["Asia/Tokyo", "America/New_York"])("in the time zone %s a date keeps its day", async zone => {
  vi.stubEnv("TZ", zone)
  const cells = [new Date(Date.UTC(2026, 2, 12)), true, 12, 0.1 + 0.2, 3.2e-9, "x"]
  expect(await textsOf(workbookOf([cells]))).toEqual([["2026-03-12", "TRUE", "12", "0.3", "3.2E-9", "x"]])
})

test("rows are returned by page, and blank rows are skipped but keep their numbers", async () => {
  const rows = Array.from({ length: 450 }, (_, index) => [index])
  const { sheets, page } = await openWorkbook(workbookOf([...rows, [], ["last", null, "end"]], []))
  expect(sheets).toEqual([
    { name: "Sheet1", rowCount: 451, columnCount: 3 },
    { name: "Sheet2", rowCount: 0, columnCount: 0 },
  ])
  expect(page(0, 2)).toHaveLength(51)
  expect(page(0, 2).slice(-2)).toEqual([
    { number: 450, texts: ["449"] },
    { number: 452, texts: ["last", "", "end"] },
  ])
})

test("a text table keeps its letters, in UTF-8 and in Latin-1", async () => {
  const text = "Name\tGröße\n"
  for (const bytes of [new TextEncoder().encode(text), Buffer.from(text, "latin1")]) {
    expect(await textsOf(bytes)).toEqual([["Name", "Größe"]])
  }
  expect(await textsOf(new TextEncoder().encode("00123\tx\t12,50\n"))).toEqual([["00123", "x", "12,50"]])
})

test("cells keep their columns, durations their hours, and formulas without a result are shown", async () => {
  const sheet = utils.sheet_add_aoa(utils.aoa_to_sheet([]), [["Hours", "Sum"]], { origin: "B3" })
  Object.assign(sheet, {
    B4: { t: "n", v: 400.5, z: "[h]:mm" },
    C4: { t: "z", f: "SUM(B4:B9)" },
    D4: { t: "n", v: -0.25, z: "[h]:mm" },
    E4: { t: "n", v: 44631, z: "dd.mm.yyyy" },
    F4: { t: "n", v: 1.8e-12, z: "¥0.00" },
    // Written as an error without a name, as by most scripts for Node.
    G4: { t: "n", f: "2*3" },
    "!ref": "B3:G4",
  })
  // Lists of overtime have negative hours, for which Excel needs a workbook that counts its days from 1904.
  const workbook = { SheetNames: ["a"], Sheets: { a: sheet }, Workbook: { WBProps: { date1904: true } } }
  const bytes = write(workbook, { type: "buffer", bookType: "xlsx" })
  expect((await openWorkbook(bytes)).page(0, 0)).toEqual([
    { number: 3, texts: ["", "Hours", "Sum"] },
    { number: 4, texts: ["", "9612:00", "=SUM(B4:B9)", "-6:00", "2026-03-12", "0", "6"] },
  ])
})

test.each([
  ["SUM(A1:$A$4)-A4", "71.28"],
  ["-(A1+A2)*19%", "-13.5432"],
  ["0.3-0.1-0.2", "0"],
  ["100000000000005-100000000000001", "4"],
  // A name, since there is no such column.
  ["YTD2024*2", "=YTD2024*2"],
  // An array formula, without a result, fills A6 and A7.
  ["SUM(A1:A7)", "=SUM(A1:A7)"],
  ["A1+A3", "=A1+A3"],
  ["1/(1/A4)", "=1/(1/A4)"],
  ["SUM(A1,B1)", "=SUM(A1,B1)"],
  ["ROUND(A1,0)", "=ROUND(A1,0)"],
])("the formula %s without a result is shown as %s", async (f, shown) => {
  const sheet = utils.aoa_to_sheet([[59.9], [11.38], ["x"], [null]])
  Object.assign(sheet, { B1: { t: "z", f }, A6: { t: "z", f: "A1*2", F: "A6:A7" }, "!ref": "A1:B6" })
  const bytes = write({ SheetNames: ["a"], Sheets: { a: sheet } }, { type: "buffer", bookType: "xlsx" })
  expect((await textsOf(bytes))[0]![1]).toBe(shown)
})

test("zeros of a script that leaves all results to the spreadsheet program aren't shown", async () => {
  const sheet = utils.aoa_to_sheet([[2, 0, 0, 0]])
  for (const [cell, f] of Object.entries({ B1: "A1+1", C1: "AVERAGE(A1:B1)" })) sheet[cell].f = f
  const bytes = write({ SheetNames: ["a"], Sheets: { a: sheet } }, { type: "buffer", bookType: "xlsx" })
  const archive = CFB.read(bytes, { type: "buffer" })
  const workbook = CFB.find(archive, "/xl/workbook.xml")!
  const xml = new TextDecoder().decode(Uint8Array.from(workbook.content))
  const asked = xml.replace("</workbook>", '<calcPr fullCalcOnLoad="1"/></workbook>')
  workbook.content = Buffer.from(asked)
  workbook.size = asked.length
  const edited = CFB.write(archive, { fileType: "zip", type: "buffer" } as object) as Buffer
  expect(await textsOf(bytes)).toEqual([["2", "0", "0", "0"]])
  expect(await textsOf(edited)).toEqual([["2", "3", "=AVERAGE(A1:B1)", "0"]])
})

test("a cell in the last column takes no memory for the cells before it", async () => {
  const sheet = utils.sheet_add_aoa(utils.aoa_to_sheet([]), [["far"]], { origin: "XFD1" })
  const bytes = write({ SheetNames: ["a"], Sheets: { a: sheet } }, { type: "buffer", bookType: "xlsx" })
  const [read] = await readSheets(bytes)
  expect(Object.entries(read!.rows[0]!.values)).toEqual([["16383", "far"]])
})

test("corrupt files are rejected", async () => {
  const whole = workbookOf([["a"]])
  for (const damaged of [whole.subarray(0, whole.length / 2), new Uint8Array(3000), new Uint8Array()]) {
    await expect(openWorkbook(damaged)).rejects.toThrow()
  }
})

test("columns are named with letters, as in spreadsheets", () => {
  expect([0, 25, 26, 701, 702].map(columnLetters)).toEqual(["A", "Z", "AA", "ZZ", "AAA"])
  expect(cellText(null)).toBe("")
})
