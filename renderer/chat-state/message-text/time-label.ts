import i18next from "i18next"
import { dateLocale } from "../../core/format.ts"
import { toMillis } from "../to-millis.ts"

/** Returns a message's age or, after a day, its time. Returns "" if the timestamp is missing. */
export function formatMessageTime(timestamp: unknown, now = Date.now()): string {
  const time = toMillis(Number(timestamp ?? 0))
  if (!time) return ""
  const minutes = Math.floor((now - time) / 60_000)
  if (minutes < 1) return i18next.t("common:time.justNow")
  if (minutes < 60) return i18next.t("common:time.minutesAgo", { minutes })
  if (minutes < 24 * 60) return i18next.t("common:time.hoursAgo", { hours: Math.floor(minutes / 60) })
  return new Date(time).toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit" })
}
