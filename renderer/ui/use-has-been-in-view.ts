import { type RefObject, startTransition, useEffect, useState } from "react"

/** Whether the element has ever come close to the view. Until then, slow content can wait in a box of its height. */
export function useHasBeenInView(element: RefObject<HTMLElement | null>, isInitiallyInView = false): boolean {
  const [wasSeen, setSeen] = useState(isInitiallyInView)
  useEffect(() => {
    if (wasSeen) return
    const onMove = (entries: IntersectionObserverEntry[]) => {
      // While the user scrolls fast, the content is rendered with a low priority.
      if (entries.some(entry => entry.isIntersecting)) startTransition(() => setSeen(true))
    }
    const view = new IntersectionObserver(onMove, { scrollMargin: "400px" })
    view.observe(element.current!)
    return () => view.disconnect()
  }, [element, wasSeen])
  return wasSeen
}
