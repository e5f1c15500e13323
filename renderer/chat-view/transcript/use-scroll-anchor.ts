import { createContext, type RefObject, useContext, useLayoutEffect, useRef } from "react"
import { tellScrolled } from "../page/scrolling.ts"

/** What the transcript scrolls in. */
export const ScrolledElement = createContext<RefObject<HTMLElement | null>>({ current: null })

/**
 * What is added to the end of a row moves the text below it. In the upper half of the view that is the text which is
 * being read, so it stays where it is, and what stands above goes up. The list itself sees to rows out of view.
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
    const isRead = before <= view.clientHeight / 2
    // The list moves the rows below as soon as it is told the new height, still within this frame. Observers are told
    // in the order of their making, so this one comes after the list's.
    const heights = new ResizeObserver(() => {
      heights.disconnect()
      if (!row.isConnected) return
      if (isRead) view.scrollTop += row.getBoundingClientRect().bottom - top() - before
      tellScrolled(view)
    })
    heights.observe(row)
  }, [addition, content, scrolled])
}
