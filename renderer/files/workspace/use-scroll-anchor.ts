import { type RefObject, useLayoutEffect, useRef } from "react"
import type { TreeRow } from "./visible-rows.ts"

interface RowPlaces {
  rowHeight: number
  /** Where the first row begins. */
  start: number
}

/** Files that come or go above the view don't move what is in it. Whoever looks at the top sees them come. */
export function useScrollAnchor(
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
    // The list would hear of it only after it has drawn the rows of the old place.
    view.dispatchEvent(new Event("scroll"))
  }, [scroller, rows, rowHeight, start])
}
