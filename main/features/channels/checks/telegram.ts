import type { ChannelCheck } from "../../../../common/host/channels.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { stringOrEmpty, trimmedText } from "../../../core/text-of.ts"
import { proxyAwareFetch } from "../../../network/proxy-aware-fetch.ts"
import { endpoint } from "../endpoints.ts"
import { idsIn } from "../messengers/form-fields.ts"
import { whyUnreachable } from "../why-unreachable.ts"
import { checkResult } from "./check-result.ts"

export async function checkTelegram(form: JsonObject): Promise<ChannelCheck> {
  const token = trimmedText(form.botToken)
  if (!token) return checkResult(["Bot token is required"])
  const users = idsIn(form.allowedUsers)
  if (!users.length) return checkResult(["At least one allowed user ID is required"])
  const unknown = users.find(id => !/^(-?\d+|\*)$/.test(id))
  if (unknown)
    return checkResult([
      `Telegram knows people by number, not as "${unknown}". Everybody can ask @userinfobot for theirs.`,
    ])
  try {
    // Telegram accepts the colon in a token only unescaped.
    const bot = `bot${encodeURIComponent(token).replaceAll("%3A", ":")}`
    const response = await proxyAwareFetch(`${endpoint("telegram")}/${bot}/getMe`)
    const { ok, result, description } = fieldsOf(await response.json())
    if (ok !== true) return checkResult([trimmedText(description) ?? "Invalid bot token"])
    const botUsername = stringOrEmpty(fieldsOf(result).username) || "Unknown"
    return { ...checkResult([]), details: { botUsername } }
  } catch (error) {
    return checkResult([`Connection error: ${whyUnreachable(error, "Telegram")}`])
  }
}

/** Returns what is missing in a stored account. */
export function telegramGaps({ botToken, allowFrom }: JsonObject): string[] {
  const hasUsers = Array.isArray(allowFrom) && allowFrom.length > 0
  return [
    ...(botToken ? [] : ["Telegram: Bot token is required"]),
    ...(hasUsers ? [] : ["Telegram: Allowed User IDs are required"]),
  ]
}
