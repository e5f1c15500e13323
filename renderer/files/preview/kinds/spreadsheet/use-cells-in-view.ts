import { type RefObject, useCallback, useLayoutEffect, useState } from "react"
import { type CellRange, cellsInView, type SheetSize } from "./cells-in-view.ts"

const nothing: CellRange = { firstRow: 0, endRow: 0, firstColumn: 0, endColumn: 0 }

/** Returns the visible cells. `updateRange` updates them, and is to be called when the element scrolls. */
export function useCellsInView(scroller: RefObject<HTMLElement | null>, size: SheetSize) {
  const [range, setRange] = useState(nothing)
  const updateRange = useCallback(() => {
    const { current: view } = scroller
    // The element has no height while another tab is shown.
    if (!view?.clientHeight) return
    const next = cellsInView(view, size)
    setRange(last => (isSameRange(last, next) ? last : next))
  }, [scroller, size])
  useLayoutEffect(() => {
    updateRange()
    const sizes = new ResizeObserver(updateRange)
    sizes.observe(scroller.current!)
    return () => sizes.disconnect()
  }, [updateRange, scroller])
  return { range, updateRange }
}

const isSameRange = (one: CellRange, other: CellRange) =>
  Object.entries(one).every(([edge, place]) => place === other[edge as keyof CellRange])
