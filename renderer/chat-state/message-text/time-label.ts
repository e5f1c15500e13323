import { toMillis } from "../to-millis.ts"

/** These labels are English in every language. */
export function formatMessageTime(timestamp: unknown, now = Date.now()): string {
  const time = toMillis(Number(timestamp ?? 0))
  if (!time) return ""
  const minutes = Math.floor((now - time) / 60_000)
  if (minutes < 1) return "just now"
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}h ago`
  return new Date(time).toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" })
}
