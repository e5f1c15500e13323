import { useEffect, useState } from "react"

/**
 * Focuses a row, so that a screen reader continues from there. Returns the key of the row that is about to get the
 * focus, which has to be drawn for that, and a function that sets it.
 */
export function useRowFocus(): [key: string, focusRow: (key: string) => void] {
  const [key, setKey] = useState("")
  useEffect(() => {
    if (!key) return
    let frame = 0
    const look = () => {
      const row = document.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`)
      // The list hides new rows until they are measured, and a hidden row can't have the focus.
      if (row?.checkVisibility({ visibilityProperty: true }) === false) {
        frame = requestAnimationFrame(look)
        return
      }
      if (row) row.tabIndex = -1
      row?.focus({ preventScroll: true })
      setKey("")
    }
    look()
    return () => cancelAnimationFrame(frame)
  }, [key])
  return [key, setKey]
}
