import { createContext, type RefObject, useContext, useLayoutEffect, useRef } from "react"
import { emitScrollEvent } from "../page/scrolling.ts"

/** The element in which the transcript scrolls. */
export const ScrolledElement = createContext<RefObject<HTMLElement | null>>({ current: null })

/**
 * Keeps the text below a row in its place when `addition`, at the end of the row, gets new `content` (scroll
 * anchoring). What stands above moves up instead. This happens only if that text begins in the upper half of the view,
 * where it is the one being read. The virtual list itself takes care of rows out of view.
 */
export function useScrollAnchor(addition: RefObject<HTMLElement | null>, content: unknown): void {
  const scrolled = useContext(ScrolledElement)
  const drawn = useRef(content)
  useLayoutEffect(() => {
    if (drawn.current === content) return
    drawn.current = content
    const { current: view } = scrolled
    const row = addition.current?.closest("[data-row]")
    const next = row?.parentElement?.nextElementSibling
    if (!view || !row || !next) return
    const top = () => view.getBoundingClientRect().top
    const before = next.getBoundingClientRect().top - top()
    const isBeingRead = before <= view.clientHeight / 2
    // The list moves the rows below as soon as its own resize observer reports the new height, still within this frame.
    // Observers are notified in the order of their creation, so this one comes after the list's.
    const heights = new ResizeObserver(() => {
      heights.disconnect()
      if (!row.isConnected) return
      if (isBeingRead) view.scrollTop += row.getBoundingClientRect().bottom - top() - before
      emitScrollEvent(view)
    })
    heights.observe(row)
  }, [addition, content, scrolled])
}
