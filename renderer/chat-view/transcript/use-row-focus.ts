import { useEffect, useState } from "react"

/** Gives the focus to a row, from where a screen reader reads on. Answers its key until then: it has to be drawn. */
export function useRowFocus(): [key: string, focusRow: (key: string) => void] {
  const [key, setKey] = useState("")
  useEffect(() => {
    if (!key) return
    let frame = 0
    const look = () => {
      const row = document.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`)
      // New rows are invisible until they are measured, and can't have the focus.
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
