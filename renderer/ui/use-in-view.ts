import { type RefObject, startTransition, useEffect, useState } from "react"

/** Whether the element has come near the view yet. Until then costly contents can wait, in a box of their height. */
export function useInView(element: RefObject<HTMLElement | null>, isSeenAtOnce = false): boolean {
  const [wasSeen, setSeen] = useState(isSeenAtOnce)
  useEffect(() => {
    if (wasSeen) return
    const onMove = (entries: IntersectionObserverEntry[]) => {
      // While somebody scrolls fast, the contents are drawn in the time that is left.
      if (entries.some(entry => entry.isIntersecting)) startTransition(() => setSeen(true))
    }
    const view = new IntersectionObserver(onMove, { scrollMargin: "400px" })
    view.observe(element.current!)
    return () => view.disconnect()
  }, [element, wasSeen])
  return wasSeen
}
