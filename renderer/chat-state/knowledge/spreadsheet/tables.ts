import { type ReadRow, readSheets } from "../../../files/preview/kinds/spreadsheet/read-sheets.ts"

const maxSheets = 5
const maxRows = 200
const maxColumns = 20

export async function workbookToMarkdown(bytes: Uint8Array): Promise<string> {
  const read = await readSheets(bytes, { hasTimes: true })
  const sheets = read
    .slice(0, maxSheets)
    .map(({ name, rows }) => `### ${name}\n\n${rows.length ? tableWithRest(rows) : "> Empty sheet."}`)
  return sheets.join("\n\n") || "> Spreadsheet conversion found no sheets."
}

function tableWithRest(rows: ReadRow[]): string {
  const omitted = rows.length - maxRows
  return rowsToMarkdownTable(cellsOf(rows)) + (omitted > 0 ? `\n\n> Omitted ${omitted} rows.` : "")
}

/** Removes the empty columns to the left of a table. */
function cellsOf(rows: ReadRow[]): unknown[][] {
  const start = Math.min(
    ...rows.slice(0, maxRows).map(({ values }) => values.findIndex(value => value != null)),
  )
  return rows.map(({ values }) => values.slice(start))
}

function rowsToMarkdownTable(rows: unknown[][]): string {
  const shown = rows.slice(0, maxRows).map(row => Array.from(row.slice(0, maxColumns), cellText))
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

const cellText = (value: unknown) =>
  String(value ?? "")
    .replace(/\r?\n/g, "<br>")
    .replaceAll("|", "\\|")
    .trim()
