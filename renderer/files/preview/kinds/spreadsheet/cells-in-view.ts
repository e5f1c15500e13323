export interface CellRange {
  firstRow: number
  endRow: number
  firstColumn: number
  endColumn: number
}

export interface SheetSize {
  rowCount: number
  rowHeight: number
  /** Pixels. The left edge of each column, and then the right edge of the sheet. */
  columnStarts: readonly number[]
}

type View = Pick<HTMLElement, "scrollTop" | "scrollLeft" | "clientWidth" | "clientHeight">

/** Rows. The first and the last row of the range only change in steps of this size. */
const step = 10

/** Returns the cells that are visible in a sheet, and some around them. */
export function cellsInView(view: View, { rowCount, rowHeight, columnStarts }: SheetSize): CellRange {
  const blocks = (pixels: number) => pixels / rowHeight / step
  const right = view.scrollLeft + view.clientWidth
  const firstColumn = columnStarts.findLastIndex(start => start <= view.scrollLeft)
  const endColumn = columnStarts.findIndex(start => start >= right)
  return {
    firstRow: Math.max(0, Math.floor(blocks(view.scrollTop)) - 1) * step,
    endRow: Math.min(rowCount, (Math.ceil(blocks(view.scrollTop + view.clientHeight)) + 1) * step),
    firstColumn: Math.max(0, firstColumn - 2),
    endColumn: Math.min(columnStarts.length - 1, endColumn < 0 ? Number.POSITIVE_INFINITY : endColumn + 2),
  }
}
