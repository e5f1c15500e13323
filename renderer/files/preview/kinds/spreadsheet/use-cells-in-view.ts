import { type RefObject, useCallback, useLayoutEffect, useState } from "react"
import { type CellRange, cellsInView, type SheetSize } from "./cells-in-view.ts"

const nothing: CellRange = { firstRow: 0, endRow: 0, firstColumn: 0, endColumn: 0 }

/** Follows what is in view; `look` belongs to the element's scrolling. */
export function useCellsInView(scroller: RefObject<HTMLElement | null>, size: SheetSize) {
  const [range, setRange] = useState(nothing)
  const look = useCallback(() => {
    const { current: view } = scroller
    // While another tab is shown there is nothing to see.
    if (!view?.clientHeight) return
    const next = cellsInView(view, size)
    setRange(last => (isSameRange(last, next) ? last : next))
  }, [scroller, size])
  useLayoutEffect(() => {
    look()
    const sizes = new ResizeObserver(look)
    sizes.observe(scroller.current!)
    return () => sizes.disconnect()
  }, [look, scroller])
  return { range, look }
}

const isSameRange = (one: CellRange, other: CellRange) =>
  Object.entries(one).every(([edge, place]) => place === other[edge as keyof CellRange])
