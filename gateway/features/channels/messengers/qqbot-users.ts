import { readTextIfExists } from "../../../core/files/edit-json-file.ts"
import { replaceFile } from "../../../core/files/replace-file.ts"
import { log } from "../../../core/log.ts"
import { gatewayPath } from "../../../core/paths.ts"
import type { Incoming } from "../channel.ts"

type User = {
  accountId: string
  type: "c2c" | "group"
  openid: string
  groupOpenid?: string
  nickname?: string
  lastSeenAt: number
}

const maxUsers = 1000
/** Milliseconds. Somebody who sends a hundred messages in this time is recorded only once. */
const rewriteAfterMs = 60_000
const path = () => gatewayPath("qqbot", "data", "known-users.json")

/** Records the chat of a message. The application suggests these chats as recipients of reports, the latest first. */
export function rememberSender(accountId: string, { sender, group }: Incoming) {
  const lastSeenAt = Date.now()
  const user: User = group
    ? { accountId, type: "group", openid: sender.id, groupOpenid: group.id, lastSeenAt }
    : { accountId, type: "c2c", openid: sender.id, nickname: sender.name, lastSeenAt }
  try {
    const known: User[] = JSON.parse(readTextIfExists(path()) || "[]")
    const before = known.find(other => chatOf(other) === chatOf(user))
    if (before && lastSeenAt - (before.lastSeenAt ?? 0) < rewriteAfterMs) return
    const others = known.filter(other => other !== before)
    replaceFile(path(), JSON.stringify([user, ...others].slice(0, maxUsers), null, 2), { mode: 0o600 })
  } catch (error) {
    log.error(`${path()}: ${(error as Error).message}`)
  }
}

const chatOf = ({ accountId, type, openid, groupOpenid }: User) =>
  [accountId, type, groupOpenid ?? openid].join()
