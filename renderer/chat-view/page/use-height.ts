import { useCallback, useState } from "react"

/** The height of an element, as it changes: a ref for the element, and its height in pixels. */
export function useHeight() {
  const [height, setHeight] = useState(0)
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return
    const sizes = new ResizeObserver(() => setHeight(element.offsetHeight))
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])
  return [ref, height] as const
}
