import { useCallback, useState } from "react"

/** Measures an element whenever its size changes. Returns a ref for the element, and its height in pixels. */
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
