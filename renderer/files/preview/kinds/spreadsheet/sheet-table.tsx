import { useMemo, useRef } from "react"
import { cx } from "../../../../ui/cx.ts"
import { useCopiedRows } from "../../../../ui/virtual-list/use-copied-rows.ts"
import { useSelectAll } from "../../../../ui/virtual-list/use-select-all.ts"
import { columnLetters } from "./cell-text.ts"
import { columnWidths } from "./column-widths.ts"
import { useCellsInView } from "./use-cells-in-view.ts"
import type { SheetRow } from "./workbook.ts"

interface SheetTableProps {
  page: number
  rows: SheetRow[]
  columnCount: number
}

const rowHeight = 25
const numberWidth = 56
const longText = 80

const edge =
  "border-line border-r border-b bg-canvas px-1 text-center font-normal text-faint tabular-nums select-none"

/** Shows one page of a sheet, with column letters and row numbers. Only the visible cells are rendered. */
export function SheetTable({ page, rows, columnCount }: SheetTableProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const widths = useMemo(() => columnWidths(rows, columnCount), [rows, columnCount])
  const size = useMemo(() => {
    const columnStarts = [0]
    for (const width of widths) columnStarts.push(columnStarts.at(-1)! + width)
    return { rowCount: rows.length, rowHeight, columnStarts }
  }, [rows, widths])
  const { range, updateRange } = useCellsInView(scroller, size)
  const table = useRef<HTMLTableElement>(null)
  useSelectAll(table)
  const whole = { firstRow: 0, endRow: rows.length, firstColumn: 0, endColumn: columnCount }
  const { firstRow, endRow, firstColumn, endColumn } = useCopiedRows(table) ? whole : range
  const total = size.columnStarts.at(-1)!
  const before = size.columnStarts[firstColumn] ?? 0
  const columns = Array.from({ length: endColumn - firstColumn }, (_, index) => firstColumn + index)
  return (
    <div
      ref={scroller}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
      tabIndex={0}
      onScroll={updateRange}
      className="min-h-0 flex-1 overflow-auto -outline-offset-2"
    >
      <table
        ref={table}
        style={{ width: numberWidth + total }}
        className="table-fixed border-separate border-spacing-0 text-[12px]"
      >
        <colgroup>
          <col style={{ width: numberWidth }} />
          <col style={{ width: before }} />
          {columns.map(column => (
            <col key={column} style={{ width: widths[column] }} />
          ))}
          <col />
        </colgroup>
        <thead>
          <tr style={{ height: rowHeight }}>
            <td className={cx(edge, "sticky top-0 left-0 z-20")} />
            <td className="select-none" />
            {columns.map(column => (
              <th key={column} scope="col" className={cx(edge, "sticky top-0 z-10")}>
                {columnLetters(column)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          <tr style={{ height: firstRow * rowHeight }} />
          {rows.slice(firstRow, endRow).map(({ number, texts }, index) => {
            const isHeading = page === 0 && firstRow + index === 0
            return (
              <tr
                key={number}
                data-row={number}
                style={{ height: rowHeight }}
                className={cx(isHeading && "font-medium")}
              >
                <th scope="row" className={cx(edge, "sticky left-0 z-10")}>
                  {number}
                </th>
                <td className="select-none" />
                {columns.map(column => (
                  <Cell key={column} text={texts[column] ?? ""} isHeading={isHeading} />
                ))}
              </tr>
            )
          })}
          <tr style={{ height: (rows.length - endRow) * rowHeight }} />
        </tbody>
      </table>
    </div>
  )
}

const Cell = ({ text, isHeading }: { text: string; isHeading: boolean }) => (
  <td
    dir="auto"
    title={text.length > longText ? text : undefined}
    className={cx("truncate border-line border-r border-b px-2", isHeading && "bg-hover")}
  >
    {text}
  </td>
)
