/*
 * Derives the seconds left from a fixed end time instead of counting ticks, so that late timers
 * don't stretch the countdown.
 */
import { useEffect, useState } from "react"

/** Counts down to 0, in seconds. */
export function useCountdown(): [left: number, start: (seconds: number) => void] {
  const [end, setEnd] = useState(0)
  const [left, setLeft] = useState(0)
  useEffect(() => {
    if (!end) return
    const timer = setInterval(() => {
      const rest = Math.max(0, Math.ceil((end - Date.now()) / 1000))
      setLeft(rest)
      if (rest === 0) clearInterval(timer)
    }, 250)
    return () => clearInterval(timer)
  }, [end])
  return [
    left,
    seconds => {
      // Shown at once, as the first tick comes 250 ms later.
      setLeft(seconds)
      setEnd(Date.now() + seconds * 1000)
    },
  ]
}
