/*
 * Reads the users and groups that the gateway has recorded for QQ and turns them into delivery
 * targets. The records are narrowed to the account and sorted before they are merged, so a
 * recipient with several records stands where the latest one is.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import type { DeliveryTarget } from "../../../../common/host/channels.ts"
import { isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { parseJson } from "../../../core/parse-json.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { getBrantlixHome } from "../../../gateway/config/paths.ts"
import type { TargetRequest } from "../messengers/messenger.ts"
import { deliveryTarget, matching, mergeDuplicates } from "./target.ts"

/** Lists those who have written to the bot, the most recent first. The gateway stores them. */
export async function findQqbotTargets({ accountId, query }: TargetRequest): Promise<DeliveryTarget[]> {
  const known = (await readKnownUsers()).filter(user => !accountId || user.accountId === accountId)
  const targets = known.sort((a, b) => seenAt(b) - seenAt(a)).flatMap(user => targetFor(user) ?? [])
  return mergeDuplicates(targets.filter(matching(query)))
}

async function readKnownUsers(): Promise<JsonObject[]> {
  try {
    const path = join(getBrantlixHome(), "qqbot", "data", "known-users.json")
    const users = parseJson(await readFile(path, "utf8"))
    return Array.isArray(users) ? users.filter(isPlainObject) : []
  } catch {
    // If the file is missing or can't be read, there are just no known users.
    return []
  }
}

const seenAt = ({ lastSeenAt }: JsonObject) => (typeof lastSeenAt === "number" ? lastSeenAt : 0)

function targetFor({ type, openid, groupOpenid, nickname }: JsonObject): DeliveryTarget | undefined {
  const isGroup = type === "group"
  // For a group, `openid` only serves if there is no `groupOpenid`. With "B43" and "C7", the
  // target is "qqbot:group:C7".
  const id = (isGroup && trimmedText(groupOpenid)) || trimmedText(openid)
  if (!id) return undefined
  const kind = isGroup ? "group" : "user"
  // Without a nickname, the id is the name, as in "C7 (qqbot:group:C7)".
  return deliveryTarget(`qqbot:${isGroup ? "group" : "c2c"}:${id}`, kind, trimmedText(nickname) ?? id)
}
