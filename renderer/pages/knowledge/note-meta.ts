import type { PlatformUserInfo } from "../../../common/host/apiKey.ts"
import { usePlatformApiKeyStore } from "../../account/api-key-store.ts"

/** When a note was made, and by whom: all notes here belong to the user who is signed in to the platform. */
export function useNoteMeta(ctime: number): string {
  const creator = usePlatformApiKeyStore(({ info }) => info && nameOf(info))
  return [timeText(ctime), creator].filter(Boolean).join(" | ")
}

const nameOf = ({ nickName, userName, userId }: PlatformUserInfo) =>
  nickName?.trim() || userName?.trim() || String(userId ?? "")

/** 2026-01-05 09:03:07 by the user's clock. */
function timeText(time: number): string {
  const date = new Date(time)
  if (!time || Number.isNaN(date.getTime())) return ""
  const two = (part: number) => String(part).padStart(2, "0")
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join("-")
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(":")}`
}
