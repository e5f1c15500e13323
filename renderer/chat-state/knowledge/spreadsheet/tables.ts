import { read, utils, type WorkBook } from "@e965/xlsx"
import { isSpreadsheet } from "../../../files/preview/kinds/spreadsheet/workbook.ts"

const mostSheets = 5
const mostRows = 200
const mostColumns = 20

export function workbookToMarkdown(bytes: Uint8Array, isPlainTable: boolean): string {
  const { SheetNames, Sheets } = isPlainTable ? readPlainTable(bytes) : readWorkbook(bytes)
  const sheets = SheetNames.slice(0, mostSheets).map(name => {
    const options = { header: 1, raw: true, blankrows: false, defval: "", UTC: true } as const
    const rows = Sheets[name] ? utils.sheet_to_json<unknown[]>(Sheets[name], options) : []
    return `### ${name}\n\n${rows.length ? tableWithRest(rows) : "> Empty sheet."}`
  })
  return sheets.join("\n\n") || "> Spreadsheet conversion found no sheets."
}

function readWorkbook(bytes: Uint8Array): WorkBook {
  if (!isSpreadsheet(bytes)) throw new Error("The file is damaged or no spreadsheet.")
  return read(bytes, { cellDates: true, dense: true })
}

/** `raw` keeps "00123" as it is written. */
const readPlainTable = (bytes: Uint8Array) => read(decode(bytes), { type: "string", raw: true, dense: true })

/** Spreadsheet programs save Chinese tables in the older encoding. */
function decode(bytes: Uint8Array): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder("gb18030").decode(bytes)
  }
}

function tableWithRest(rows: unknown[][]): string {
  const omitted = rows.length - mostRows
  return rowsToMarkdownTable(rows) + (omitted > 0 ? `\n\n> Omitted ${omitted} rows.` : "")
}

function rowsToMarkdownTable(rows: unknown[][]): string {
  const shown = rows.slice(0, mostRows).map(row => Array.from(row.slice(0, mostColumns), cellText))
  const width = Math.max(1, ...shown.map(row => row.length))
  const line = (cells: string[]) => `| ${cells.join(" | ")} |`
  const fill = (row: string[]) => line(Array.from({ length: width }, (_, column) => row[column] ?? ""))
  const [head, ...body] = shown
  return [
    head ? fill(head) : line(["Column 1"]),
    line(Array.from({ length: width }, () => "---")),
    ...body.map(fill),
  ].join("\n")
}

function cellText(value: unknown): string {
  const text = value instanceof Date ? dateText(value) : String(value ?? "")
  return text.replace(/\r?\n/g, "<br>").replaceAll("|", "\\|").trim()
}

/** Sheets know no time zones, and count parts of a day, so a time may miss its second by a hair. */
function dateText(date: Date): string {
  if (Number.isNaN(date.getTime())) return ""
  const text = new Date(Math.round(date.getTime() / 1000) * 1000).toISOString()
  return text.endsWith("T00:00:00.000Z") ? text.slice(0, 10) : text.slice(0, 19).replace("T", " ")
}
