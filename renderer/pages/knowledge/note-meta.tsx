import type { ReactNode } from "react"
import type { PlatformUserInfo } from "../../../common/host/apiKey.ts"
import { usePlatformApiKeyStore } from "../../account/api-key-store.ts"

/**
 * Shows when a note was created (`ctime`, which isn't the system's field of that name), and by whom: all notes here
 * belong to the user who is signed in to the platform.
 */
export function NoteMeta({ ctime, before }: { ctime: number; before?: ReactNode }) {
  const creator = usePlatformApiKeyStore(({ info }) => info && nameOf(info))
  const time = timeText(ctime)
  if (!time && !creator) return null
  return (
    <span title={[time, creator].filter(Boolean).join(" | ")} className="flex min-w-0">
      {before}
      <span className="max-w-full shrink-0 truncate">{time}</span>
      <span className="truncate whitespace-pre">
        {time && creator && " | "}
        {creator}
      </span>
    </span>
  )
}

const nameOf = ({ nickName, userName, userId }: PlatformUserInfo) =>
  nickName?.trim() || userName?.trim() || String(userId ?? "")

/** Returns a time as "2026-01-05 09:03:07" in the user's time zone, or "" if it is unknown. */
function timeText(time: number): string {
  const date = new Date(time)
  if (!time || Number.isNaN(date.getTime())) return ""
  const two = (part: number) => String(part).padStart(2, "0")
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join("-")
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(":")}`
}
