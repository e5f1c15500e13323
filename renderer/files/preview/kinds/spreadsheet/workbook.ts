import { cellText } from "./cell-text.ts"
import { pageRows } from "./page-rows.ts"
import { readSheets } from "./read-sheets.ts"

export interface SheetSummary {
  name: string
  rowCount: number
  columnCount: number
}

export interface SheetRow {
  /**
   * The spreadsheet's own row number. Blank rows are left out but still count, since the user refers to cells by the
   * shown numbers.
   */
  number: number
  /** The cells from column A to the row's last one. */
  texts: string[]
}

export interface Workbook {
  sheets: SheetSummary[]
  page(sheet: number, page: number): SheetRow[]
}

export async function openWorkbook(bytes: Uint8Array): Promise<Workbook> {
  const sheets = await readSheets(bytes)
  return {
    sheets: sheets.map(({ name, rows }) => ({
      name,
      rowCount: rows.length,
      columnCount: rows.reduce((widest, { values }) => Math.max(widest, values.length), 0),
    })),
    page: (sheet, page) =>
      sheets[sheet]!.rows.slice(page * pageRows, (page + 1) * pageRows).map(({ number, values }) => ({
        number,
        texts: Array.from(values, cellText),
      })),
  }
}
