import { type CellObject, read, SSF, utils, type WorkSheet } from "@e965/xlsx"
import { cellText } from "./cell-text.ts"
import { pageRows } from "./page-rows.ts"

export interface SheetSummary {
  name: string
  rowCount: number
  columnCount: number
}

export interface SheetRow {
  /** Blank rows are left out and still count: the user names a cell to the agent by what stands at the edges. */
  number: number
  /** From column A to the row's last cell. */
  texts: string[]
}

export interface Workbook {
  sheets: SheetSummary[]
  page(sheet: number, page: number): SheetRow[]
}

export function openWorkbook(bytes: Uint8Array): Workbook {
  if (!isSpreadsheet(bytes)) throw new Error("The file is damaged or no spreadsheet.")
  const isOpen = isOpenDocument(bytes)
  const { SheetNames, Sheets, Workbook } = read(bytes, {
    dense: true,
    codepage: codepageOf(bytes),
    // Exports of a bank are often plain text under this name: this keeps "12,50" and "00123" as they are written.
    raw: true,
    // Without stubs formulas that have no result yet are dropped. An .ods has stubs for a million blank rows.
    sheetStubs: !isOpen,
    cellNF: true,
    // Only an .ods has texts of its own. Making them for all cells takes long.
    cellText: isOpen,
    cellHTML: false,
  })
  // In days after that of the other workbooks.
  const firstDay = Workbook?.WBProps?.date1904 ? 1462 : 0
  const sheets = SheetNames.map(name => {
    const sheet = Sheets[name]
    const rows = sheet ? rowsOf(sheet, firstDay) : []
    delete Sheets[name]
    return {
      name,
      rows,
      columnCount: rows.reduce((widest, { values }) => Math.max(widest, values.length), 0),
    }
  })
  return {
    sheets: sheets.map(({ name, rows, columnCount }) => ({ name, rowCount: rows.length, columnCount })),
    page(sheet, page) {
      const { rows } = sheets[sheet]!
      return rows
        .slice(page * pageRows, (page + 1) * pageRows)
        .map(({ number, values }) => ({ number, texts: Array.from(values, cellText) }))
    },
  }
}

function rowsOf(sheet: WorkSheet, firstDay: number): { number: number; values: unknown[] }[] {
  return (sheet["!data"] ?? []).flatMap((cells, index) => {
    const values = Array.from(cells ?? [], cell => shownValue(cell, firstDay))
    const last = values.findLastIndex(value => value != null)
    return last < 0 ? [] : [{ number: index + 1, values: values.slice(0, last + 1) }]
  })
}

/** A sheet that a script made has formulas without results until a spreadsheet program saves it. */
function shownValue(cell: CellObject | undefined, firstDay: number): unknown {
  if (!cell || cell.t === "z") return cell?.f && `=${cell.f}`
  const { t, v, w, z } = cell
  if (t === "e") return utils.format_cell(cell)
  if (typeof v !== "number" || !z || !SSF.is_date(z)) return v
  if (!isHours(z)) return SSF.format("yyyy-mm-dd", v + firstDay) || v
  // Hours below zero, as in a list of overtime, have no format.
  return v < 0 && !w ? `-${utils.format_cell({ ...cell, v: -v })}` : utils.format_cell(cell)
}

/** By the format, less its colours and words: neither day nor year, and no month's name. */
const isHours = (format: string | number) =>
  !/[dy]|mmm/i.test(String(format).replace(/"[^"]*"|\[[^\]]*\]/g, ""))

/** Its first entry is called so. */
const isOpenDocument = (bytes: Uint8Array) => new TextDecoder().decode(bytes.subarray(30, 38)) === "mimetype"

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
