import { type RefObject, useLayoutEffect, useRef } from "react"
import type { TreeRow } from "./visible-rows.ts"

interface RowPlaces {
  rowHeight: number
  /** Pixels from the top of the list to the first row. */
  start: number
}

/**
 * Keeps the visible rows in place when rows are added or removed above them. At the top of the list, the new rows are
 * shown.
 */
export function useStableRows(
  scroller: RefObject<HTMLElement | null>,
  rows: readonly TreeRow[],
  { rowHeight, start }: RowPlaces,
): void {
  const last = useRef(rows)
  useLayoutEffect(() => {
    const before = last.current
    last.current = rows
    const view = scroller.current!
    if (before === rows || view.scrollTop <= start) return
    const place = Math.floor((view.scrollTop - start) / rowHeight)
    const first = before[place]?.node.relPath
    const next = rows.findIndex(({ node }) => node.relPath === first)
    if (next < 0 || next === place) return
    view.scrollTop += (next - place) * rowHeight
    // Notifies the list immediately: otherwise, it would first render the rows at the old position.
    view.dispatchEvent(new Event("scroll"))
  }, [scroller, rows, rowHeight, start])
}
