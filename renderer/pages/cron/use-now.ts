import { useEffect, useState } from "react"

const minuteMs = 60_000

/** Returns the current time, updated every minute and at `moment`. */
export function useNow(moment = Number.POSITIVE_INFINITY): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const wait = moment > now ? moment - Date.now() : minuteMs
    const timer = setTimeout(() => setNow(Date.now()), Math.min(Math.max(wait, 0), minuteMs))
    return () => clearTimeout(timer)
  }, [now, moment])
  return now
}
