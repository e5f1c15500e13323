import type { ReactNode } from "react"
import { cx } from "./cx.ts"

export interface TableColumn<Row> {
  label: string
  /** Aligns the column to the right, so that the digits of numbers line up. */
  isNumber?: boolean
  /** A width: "w-[120px]". */
  className?: string
  cell: (row: Row, index: number) => ReactNode
}

export interface TableProps<Row> {
  columns: readonly TableColumn<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row, index: number) => string | number
  "aria-label"?: string
  "aria-labelledby"?: string
}

const padding = "px-[9px] first:pl-3.5 last:pr-3.5 @max-[640px]:px-[6px]"

/**
 * A table of records. The card around it provides the frame. It must be a `@container`, by whose width the columns get
 * narrower.
 */
export function Table<Row>({ columns, rows, rowKey, ...rest }: TableProps<Row>) {
  return (
    <table {...rest} className="w-full table-fixed border-collapse text-[13px]">
      <thead>
        <tr>
          {columns.map(({ label, isNumber, className }) => (
            <th
              key={label}
              scope="col"
              className={cx(
                padding,
                "py-[7px] align-bottom text-[12px] leading-[17px] font-normal text-faint",
                isNumber ? "text-right" : "text-left",
                className,
              )}
            >
              {label}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={rowKey(row, index)} className="border-t border-line">
            {columns.map(({ label, isNumber, cell }) => (
              <td
                key={label}
                className={cx(
                  padding,
                  "h-[48px] py-[6px] wrap-anywhere",
                  isNumber && "text-right text-muted tabular-nums",
                )}
              >
                {cell(row, index)}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
