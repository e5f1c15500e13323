import { useEffect, useState } from "react"
import { formatMessageTime } from "../../chat-state/message-text/time-label.ts"

/** The age or time of a message, updated every minute. */
export function MessageTime({ timestamp }: { timestamp: number | undefined }) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60_000)
    return () => clearInterval(timer)
  }, [])
  return formatMessageTime(timestamp, now)
}
