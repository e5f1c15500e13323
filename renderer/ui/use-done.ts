import { useEffect, useState } from "react"

const shownMs = 1600

/** Tells for a moment that something is done. */
export function useDone(): [isDone: boolean, showDone: () => void] {
  const [isDone, setDone] = useState(false)
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(() => setDone(false), shownMs)
    return () => clearTimeout(timer)
  }, [isDone])
  return [isDone, () => setDone(true)]
}
