import { read, utils } from "@e965/xlsx"
import { cellText } from "./cell-text.ts"
import { pageRows } from "./page-rows.ts"

export interface SheetSummary {
  name: string
  rowCount: number
  columnCount: number
}

export interface Workbook {
  sheets: SheetSummary[]
  /** The texts of one page, row by row. Each row ends with its last cell. */
  page(sheet: number, page: number): string[][]
}

export function openWorkbook(bytes: Uint8Array): Workbook {
  if (!isSpreadsheet(bytes)) throw new Error("The file is damaged or no spreadsheet.")
  const { SheetNames, Sheets } = read(bytes, { cellDates: true, dense: true, codepage: codepageOf(bytes) })
  const sheets = SheetNames.map(name => {
    const sheet = Sheets[name]
    const rows = sheet
      ? utils.sheet_to_json<unknown[]>(sheet, { header: 1, raw: true, blankrows: false, UTC: true })
      : []
    delete Sheets[name]
    return { name, rows, columnCount: rows.reduce((widest, row) => Math.max(widest, row.length), 0) }
  })
  return {
    sheets: sheets.map(({ name, rows, columnCount }) => ({ name, rowCount: rows.length, columnCount })),
    page(sheet, page) {
      const { rows } = sheets[sheet]!
      return rows.slice(page * pageRows, (page + 1) * pageRows).map(row => Array.from(row, cellText))
    },
  }
}

/** Tables in plain text are saved under these names too, and read as Western European unless it is told. */
function codepageOf(bytes: Uint8Array): number | undefined {
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(bytes)
    return 65001
  } catch {
    return undefined
  }
}

/** How the formats begin that aren't text: zipped, compound, the oldest ones, and text of two bytes a letter. */
const beginnings = [[0x50, 0x4b], [0xd0, 0xcf], [0x09], [0xff, 0xfe], [0xfe, 0xff]]

/** The reader takes whatever it doesn't know for a table in plain text. */
export function isSpreadsheet(bytes: Uint8Array): boolean {
  if (beginnings.some(beginning => beginning.every((byte, index) => bytes[index] === byte))) return true
  return bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)
}
