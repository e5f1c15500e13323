import { utils, write } from "@e965/xlsx"
import { expect, test } from "vitest"
import { workbookToMarkdown } from "./tables.ts"

function workbookOf(sheets: Record<string, unknown[][]>): Uint8Array {
  const book = utils.book_new()
  for (const [name, rows] of Object.entries(sheets)) {
    utils.book_append_sheet(book, utils.aoa_to_sheet(rows, { UTC: true }), name)
  }
  return new Uint8Array(write(book, { type: "array", bookType: "xlsx" }))
}

test("a workbook is converted to Markdown tables", async () => {
  const bytes = workbookOf({
    Prices: [["Day", "a|b"], [new Date("2026-01-05"), "one\ntwo", 1234.5], [], [true]],
    Empty: [],
  })
  expect(await workbookToMarkdown(bytes)).toBe(
    `### Prices

| Day | a\\|b |  |
| --- | --- | --- |
| 2026-01-05 | one<br>two | 1234.5 |
| true |  |  |

### Empty

> Empty sheet.`,
  )
})

test("a long table is truncated and says how many rows are omitted", async () => {
  const rows = Array.from({ length: 250 }, (_, row) => Array.from({ length: 30 }, () => row))
  const lines = (await workbookToMarkdown(workbookOf({ Long: rows }))).split("\n")
  expect(lines.filter(line => line.startsWith("| "))).toHaveLength(201)
  expect(lines.at(-1)).toBe("> Omitted 50 rows.")
  expect(lines[2]!.split(" | ")).toHaveLength(20)
})

test("a table that doesn't begin at A1 keeps its times, and formulas without a stored result", async () => {
  const sheet = {
    "!ref": "B3:D4",
    B3: { t: "s", v: "Start" },
    B4: { t: "n", v: 46093.354166667, z: "dd.mm.yyyy hh:mm" },
    C4: { t: "n", v: 0.354166667, z: "hh:mm" },
    D4: { t: "z", f: "B4+C4" },
  }
  const bytes = write({ SheetNames: ["Work"], Sheets: { Work: sheet } }, { type: "array", bookType: "xlsx" })
  expect(await workbookToMarkdown(new Uint8Array(bytes))).toBe(
    "### Work\n\n| Start |  |  |\n| --- | --- | --- |\n| 2026-03-12 08:30:00 | 08:30 | =B4+C4 |",
  )
})

test.each([
  ["utf-8", new TextEncoder().encode("编号,名\n00123,柜子\n")],
  // "编号,名\n00123,柜子" as a Chinese spreadsheet program saves it.
  ["gb18030", Uint8Array.from(Buffer.from("b1e0bac52cc3fb0a30303132332cb9f1d7d30a", "hex"))],
])("a CSV file keeps its numbers as written (%s)", async (_name, bytes) => {
  expect(await workbookToMarkdown(bytes)).toContain("| 编号 | 名 |\n| --- | --- |\n| 00123 | 柜子 |")
})

test("a CSV file in Latin-1 keeps its accents", async () => {
  const table = "Größe;Straße\n12,50;Königsallee\n"
  expect(await workbookToMarkdown(Buffer.from(table, "latin1"))).toContain(
    "| Größe | Straße |\n| --- | --- |\n| 12,50 | Königsallee |",
  )
})

test("a file that isn't a workbook is rejected as damaged", async () => {
  await expect(workbookToMarkdown(new Uint8Array([1, 0, 2]))).rejects.toThrow("damaged")
})
