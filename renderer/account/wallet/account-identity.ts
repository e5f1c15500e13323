import type { PlatformUserInfo } from "../../../common/host/apiKey.ts"

/** Returns what the card shows of a user, whose profile may be incomplete. */
export function accountIdentity(info: PlatformUserInfo | null) {
  const nick = info?.nickName?.trim() ?? ""
  const user = info?.userName?.trim() ?? ""
  const primary = nick || user || "LumarixAI"
  const [first = "U"] = nick || user
  return {
    initial: first.toUpperCase(),
    avatar: info?.avatar?.trim() ?? "",
    primary,
    handle: user === primary ? "" : user,
  }
}
