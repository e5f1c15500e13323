import { useEffect, useRef, useState } from "react"

/** Returns `flag`, but keeps it true for at least `minimumMs`: nobody can read what disappears immediately. */
export function useMinimumVisible(flag: boolean, minimumMs = 500): boolean {
  const [isHeld, setHeld] = useState(flag)
  const since = useRef<number | null>(null)
  if (flag && !isHeld) setHeld(true)
  useEffect(() => {
    if (flag) {
      since.current ??= Date.now()
      return
    }
    if (since.current === null) return
    const end = () => {
      since.current = null
      setHeld(false)
    }
    const timer = setTimeout(end, since.current + minimumMs - Date.now())
    return () => clearTimeout(timer)
  }, [flag, minimumMs])
  return flag || isHeld
}
