import { useEffect, useState } from "react"

const shownMs = 1600

/** `isDone` is true for a moment after each call of `showDone`. */
export function useDone(): [isDone: boolean, showDone: () => void] {
  const [isDone, setDone] = useState(false)
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(() => setDone(false), shownMs)
    return () => clearTimeout(timer)
  }, [isDone])
  return [isDone, () => setDone(true)]
}
