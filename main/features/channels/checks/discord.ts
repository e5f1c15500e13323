import { isHeaderValue } from "../../../../common/header-value.ts"
import type { ChannelCheck } from "../../../../common/host/channels.ts"
import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { stringOrEmpty, trimmedText } from "../../../core/text-of.ts"
import { endpoint } from "../endpoints.ts"
import { whyUnreachable } from "../why-unreachable.ts"
import { checkResult } from "./check-result.ts"

const server = {
  path: "guilds",
  idLabel: "guild ID",
  refusal: (id: string) =>
    `Cannot access guild (server) with ID "${id}". Make sure the bot has been invited to this server.`,
}
const channel = {
  path: "channels",
  idLabel: "channel ID",
  refusal: (id: string) =>
    `Cannot access channel with ID "${id}". Make sure the bot has permission to view this channel.`,
}

/** Checks whether the token belongs to a bot, and whether that bot can see the server and the channel. */
export async function checkDiscord(form: JsonObject): Promise<ChannelCheck> {
  const token = trimmedText(form.token)
  if (!token) return checkResult(["Bot token is required"])
  const bot = await findBot(token)
  if (typeof bot === "string") return checkResult([bot])

  const errors: string[] = []
  const warnings: string[] = []
  const details: ChannelCheck["details"] = bot
  const find = async (resource: typeof server, id: string): Promise<JsonObject | undefined> => {
    try {
      const { status, ok, body } = await requestDiscord(token, `${resource.path}/${encodeURIComponent(id)}`)
      if (ok) return body
      errors.push(
        status === 403 || status === 404
          ? resource.refusal(id)
          : `Failed to verify ${resource.idLabel}: Discord API returned ${status}`,
      )
    } catch (error) {
      warnings.push(`Could not verify ${resource.idLabel}: ${whyUnreachable(error, "Discord")}`)
    }
  }

  const guildId = trimmedText(form.guildId)
  const foundServer = guildId && (await find(server, guildId))
  if (foundServer) details.guildName = stringOrEmpty(foundServer.name) || "Unknown"

  const channelId = trimmedText(form.channelId)
  const foundChannel = channelId && (await find(channel, channelId))
  if (foundChannel) {
    details.channelName = stringOrEmpty(foundChannel.name) || "Unknown"
    if (guildId && foundChannel.guild_id !== guildId)
      errors.push(
        `Channel "${details.channelName}" does not belong to the specified guild. It belongs to a different server.`,
      )
  }
  return { ...checkResult(errors, warnings), details }
}

/** Returns the bot that a token belongs to, or an error message for the user. */
async function findBot(token: string): Promise<string | { botUsername: string; botId: string }> {
  const refusal = "Invalid bot token. Please check and try again."
  if (!isHeaderValue(token)) return refusal
  try {
    const { status, ok, body } = await requestDiscord(token, "users/@me")
    if (status === 401) return refusal
    if (!ok) return trimmedText(body.message) ?? `Discord API error: ${status}`
    if (body.bot !== true)
      return "The provided token belongs to a user account, not a bot. Please use a bot token."
    return { botUsername: stringOrEmpty(body.username) || "Unknown", botId: stringOrEmpty(body.id) }
  } catch (error) {
    return `Connection error when validating bot token: ${whyUnreachable(error, "Discord")}`
  }
}

async function requestDiscord(token: string, path: string) {
  const headers = { Authorization: `Bot ${token}` }
  // Not `proxyAwareFetch`, on purpose: this check is to go out without the user's proxy, unlike the one for Telegram.
  const response = await fetch(`${endpoint("discord")}/v10/${path}`, { headers })
  const { status, ok } = response
  const body = await response.json().catch(error => {
    if (ok) throw error
  })
  return { status, ok, body: fieldsOf(body) }
}

/** Returns what is missing in a stored account. */
export const discordGaps = ({ token }: JsonObject): string[] =>
  token ? [] : ["Discord: Bot token is required"]
