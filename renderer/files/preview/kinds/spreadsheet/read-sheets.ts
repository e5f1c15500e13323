import { type CellObject, read, SSF, utils, type WorkSheet } from "@e965/xlsx"
import { decodeText } from "../../../decode-text.ts"
import { calculator } from "./calculate.ts"

export interface ReadRow {
  /** The spreadsheet's own row number. Blank rows are left out. */
  number: number
  /** The cells from column A to the row's last one. */
  values: unknown[]
}

export interface ReadSheet {
  name: string
  rows: ReadRow[]
}

/** Reads all sheets of a workbook. Dates lose their time of day, unless `hasTimes` is set. */
export async function readSheets(bytes: Uint8Array, { hasTimes = false } = {}): Promise<ReadSheet[]> {
  if (!isSpreadsheet(bytes)) throw new Error("The file is damaged or no spreadsheet.")
  const isOpen = isOpenDocument(bytes)
  const isText = isPlainText(bytes)
  const source = isText ? new TextEncoder().encode(await decodeText(bytes)) : bytes
  const { SheetNames, Sheets, Workbook } = read(source, {
    dense: true,
    codepage: isText ? 65001 : undefined,
    // Banks often export plain text under a spreadsheet's extension. This option keeps "12,50" and "00123" unchanged.
    raw: true,
    // Without stubs, formulas that have no result yet are dropped. An .ods file has stubs for a million blank rows.
    sheetStubs: !isOpen,
    cellNF: true,
    // Only an .ods file contains formatted texts. Generating them for all cells takes long.
    cellText: isOpen,
    cellHTML: false,
  })
  // Days. Some workbooks count from 1904, which is this much later than others.
  const dayOffset = Workbook?.WBProps?.date1904 ? 1462 : 0
  const { CalcPr } = (Workbook ?? {}) as { CalcPr?: { fullCalcOnLoad?: string } }
  return SheetNames.map(name => {
    const sheet = Sheets[name]
    const calculate = sheet && calculator(sheet, CalcPr?.fullCalcOnLoad === "1")
    const readCell = (cell: CellObject | undefined) => {
      if (cell) calculate?.(cell)
      return shownValue(cell, dayOffset, hasTimes)
    }
    const rows = sheet ? rowsOf(sheet, readCell) : []
    delete Sheets[name]
    return { name, rows }
  })
}

function rowsOf(sheet: WorkSheet, readCell: (cell: CellObject | undefined) => unknown): ReadRow[] {
  return (sheet["!data"] ?? []).flatMap((cells = [], index) => {
    const values: unknown[] = []
    // Skips missing cells: with one cell in the last of 16,384 columns, a million rows would take all memory.
    for (const column in cells) {
      const value = readCell(cells[column])
      if (value != null) values[Number(column)] = value
    }
    return values.length ? [{ number: index + 1, values }] : []
  })
}

/**
 * Returns the value to show. A formula without a result is shown itself: a file that a script has made has no results
 * until a spreadsheet program saves it.
 */
function shownValue(cell: CellObject | undefined, dayOffset: number, hasTimes: boolean): unknown {
  if (!cell || cell.t === "z") return cell?.f && `=${cell.f}`
  const { t, v, w, z } = cell
  if (t === "e") return utils.format_cell(cell)
  if (typeof v !== "number" || !z) return v
  if (!SSF.is_date(z)) return isRoundingError(cell) ? 0 : v
  const day = hasTimes && v % 1 ? "yyyy-mm-dd hh:mm:ss" : "yyyy-mm-dd"
  if (!isHours(z)) return SSF.format(day, v + dayOffset) || v
  // Negative hours, as in a list of overtime, can't be formatted.
  return v < 0 && !w ? `-${utils.format_cell({ ...cell, v: -v })}` : utils.format_cell(cell)
}

/**
 * Whether a number is only what rounding has left of a sum of amounts, such as 1.8E-12, so that its own format shows no
 * digits of it.
 */
function isRoundingError(cell: CellObject): boolean {
  if (cell.v === 0 || Math.abs(Number(cell.v)) > 1e-8) return false
  // The package rejects "¥" and "£" in a format.
  const z = String(cell.z).replace(/[^ -~]/g, "")
  return !/[1-9]/.test(utils.format_cell({ ...cell, z }))
}

/**
 * Whether a number format is for hours: true for "[h]:mm", false for "dd.mm.yyyy". Colours and quoted words in it don't
 * count.
 */
const isHours = (format: string | number) =>
  !/[dy]|mmm/i.test(String(format).replace(/"[^"]*"|\[[^[\]]*\]/g, ""))

/** Whether a file is an OpenDocument, a ZIP archive whose first entry is called "mimetype". */
const isOpenDocument = (bytes: Uint8Array) => new TextDecoder().decode(bytes.subarray(30, 38)) === "mimetype"

const isPlainText = (bytes: Uint8Array) => bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)

/**
 * The first bytes of ZIP archives, compound files, Excel's oldest format, and texts in UTF-16. All other spreadsheets
 * are texts in other encodings.
 */
const magicBytes = [[0x50, 0x4b], [0xd0, 0xcf], [0x09], [0xff, 0xfe], [0xfe, 0xff]]

/** Whether a file can be a spreadsheet. The package reads any unknown file as a table in plain text. */
function isSpreadsheet(bytes: Uint8Array): boolean {
  if (magicBytes.some(beginning => beginning.every((byte, index) => bytes[index] === byte))) return true
  return isPlainText(bytes)
}
