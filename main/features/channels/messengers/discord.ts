import { fieldsOf, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { checkDiscord, discordGaps } from "../checks/discord.ts"
import { findDiscordTargets } from "../targets/from-gateway.ts"
import { allowFromConverter } from "./form-fields.ts"
import type { Messenger } from "./messenger.ts"

/**
 * The settings that are kept for a channel of a server. The gateway refuses to start with some others, such as `allow`.
 */
const channelFields = [
  "autoArchiveDuration",
  "autoThread",
  "autoThreadName",
  "enabled",
  "ignoreOtherMentions",
  "includeThreadStarter",
  "requireMention",
  "roles",
  "skills",
  "systemPrompt",
  "tools",
  "toolsBySender",
  "users",
]

export const discord: Messenger = {
  id: "discord",
  credential: { key: "token", isSecret: true },
  check: checkDiscord,
  findGaps: discordGaps,
  findTargets: findDiscordTargets,
  pluginEntry: "accounts",
  toAccount({ guildId, channelId, ...form }, stored) {
    const place = { guildId: trimmedText(guildId), channelId: trimmedText(channelId) }
    return {
      ...allowFromConverter.toAccount(form, stored),
      groupPolicy: "allowlist",
      dm: { enabled: false },
      retry: { attempts: 3, minDelayMs: 500, maxDelayMs: 30_000, jitter: 0.1 },
      ...(place.guildId && !isSamePlace(place, placeIn(stored)) && { guilds: onlyIn(place) }),
    }
  },
  toForm(account) {
    const { token, allowedUsers } = allowFromConverter.toForm(account)
    const values = { token, ...placeIn(account), allowedUsers }
    return Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
  },
  tidy({ accounts }) {
    const servers = partsOf(accounts).flatMap(({ guilds }) => partsOf(guilds))
    for (const channel of servers.flatMap(server => partsOf(server.channels))) {
      if (channel.allow === false) channel.enabled ??= false
      for (const key of Object.keys(channel)) if (!channelFields.includes(key)) delete channel[key]
    }
  },
}

interface Place {
  guildId?: string
  channelId?: string
}

/** Returns the first server and the first channel there, since the form can only show one. */
function placeIn({ guilds }: JsonObject): Place {
  const [guildId] = Object.keys(fieldsOf(guilds))
  if (!guildId) return {}
  const { channels } = fieldsOf(fieldsOf(guilds)[guildId])
  const channelId = Object.keys(fieldsOf(channels)).find(id => id !== "*")
  return channelId ? { guildId, channelId } : { guildId }
}

/**
 * Whether both are the same server and channel. If the form still names the stored ones, limits and further servers
 * that were written by hand stay.
 */
const isSamePlace = (one: Place, other: Place) =>
  one.guildId === other.guildId && one.channelId === other.channelId

const onlyIn = ({ guildId, channelId = "*" }: Place) => ({
  [guildId!]: { users: ["*"], requireMention: true, channels: { [channelId]: { requireMention: true } } },
})

const partsOf = (value: unknown): JsonObject[] => Object.values(fieldsOf(value)).map(fieldsOf)
