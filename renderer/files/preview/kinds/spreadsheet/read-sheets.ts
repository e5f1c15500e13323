import { type CellObject, read, SSF, utils, type WorkSheet } from "@e965/xlsx"
import { decodeText } from "../../../decode-text.ts"

export interface ReadRow {
  /** As the spreadsheet counts it: blank rows are left out. */
  number: number
  /** From column A to the row's last cell. */
  values: unknown[]
}

export interface ReadSheet {
  name: string
  rows: ReadRow[]
}

/** Of a point in time the day alone is read, unless `hasTimes`. */
export async function readSheets(bytes: Uint8Array, { hasTimes = false } = {}): Promise<ReadSheet[]> {
  if (!isSpreadsheet(bytes)) throw new Error("The file is damaged or no spreadsheet.")
  const isOpen = isOpenDocument(bytes)
  const isText = isPlainText(bytes)
  const source = isText ? new TextEncoder().encode(await decodeText(bytes)) : bytes
  const { SheetNames, Sheets, Workbook } = read(source, {
    dense: true,
    codepage: isText ? 65001 : undefined,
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
  const readCell = (cell: CellObject | undefined) => shownValue(cell, firstDay, hasTimes)
  return SheetNames.map(name => {
    const sheet = Sheets[name]
    const rows = sheet ? rowsOf(sheet, readCell) : []
    delete Sheets[name]
    return { name, rows }
  })
}

function rowsOf(sheet: WorkSheet, readCell: (cell: CellObject | undefined) => unknown): ReadRow[] {
  return (sheet["!data"] ?? []).flatMap((cells, index) => {
    const values = Array.from(cells ?? [], readCell)
    const last = values.findLastIndex(value => value != null)
    return last < 0 ? [] : [{ number: index + 1, values: values.slice(0, last + 1) }]
  })
}

/** A sheet that a script made has formulas without results until a spreadsheet program saves it. */
function shownValue(cell: CellObject | undefined, firstDay: number, hasTimes: boolean): unknown {
  if (!cell || cell.t === "z") return cell?.f && `=${cell.f}`
  const { t, v, w, z } = cell
  if (t === "e") return utils.format_cell(cell)
  if (typeof v !== "number" || !z || !SSF.is_date(z)) return v
  const day = hasTimes && v % 1 ? "yyyy-mm-dd hh:mm:ss" : "yyyy-mm-dd"
  if (!isHours(z)) return SSF.format(day, v + firstDay) || v
  // Hours below zero, as in a list of overtime, have no format.
  return v < 0 && !w ? `-${utils.format_cell({ ...cell, v: -v })}` : utils.format_cell(cell)
}

/** By the format, less its colours and words: neither day nor year, and no month's name. */
const isHours = (format: string | number) =>
  !/[dy]|mmm/i.test(String(format).replace(/"[^"]*"|\[[^[\]]*\]/g, ""))

/** Its first entry is called so. */
const isOpenDocument = (bytes: Uint8Array) => new TextDecoder().decode(bytes.subarray(30, 38)) === "mimetype"

const isPlainText = (bytes: Uint8Array) => bytes.length > 0 && !bytes.subarray(0, 8192).includes(0)

/** How the formats begin that aren't text: zipped, compound, the oldest ones, and text of two bytes a letter. */
const beginnings = [[0x50, 0x4b], [0xd0, 0xcf], [0x09], [0xff, 0xfe], [0xfe, 0xff]]

/** The reader takes whatever it doesn't know for a table in plain text. */
function isSpreadsheet(bytes: Uint8Array): boolean {
  if (beginnings.some(beginning => beginning.every((byte, index) => bytes[index] === byte))) return true
  return isPlainText(bytes)
}
