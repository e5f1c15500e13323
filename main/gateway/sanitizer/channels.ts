import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { allowChannelPlugins } from "../config/channel-plugins.ts"
import type { Rule, Say } from "./rule.ts"

export const repairChannels: Rule = async ({ channels }, say) => {
  for (const [id, channel] of objectsIn(channels)) {
    if (id === "dingtalk" && "defaultAccount" in channel) {
      delete channel.defaultAccount
      say("Removed incompatible 'defaultAccount' from channels.dingtalk")
    }
    if (isPlainObject(channel.accounts)) await syncAccountCredentials(id, channel, say)
    if (id === "discord") replaceAllowFlags(channel, say)
  }
}

export const addChannelPlugins: Rule = (config, say) => {
  for (const id of allowChannelPlugins(config)) say(`Added configured channel "${id}" to plugins.allow`)
}

/** Makes the channel repeat the credentials of its default account, and nothing else of that account. */
async function syncAccountCredentials(id: string, channel: JsonObject, say: Say): Promise<void> {
  // Imported only here: a launch waits for what is loaded, and a channel without accounts needs none of it.
  const { findMessenger } = await import("../../features/channels/messengers/index.ts")
  const { credentialsOf, removeCopiedFields } = await import(
    "../../features/channels/config/account-layout.ts"
  )
  const messenger = findMessenger(id)
  if (removeCopiedFields(channel, messenger))
    say(`Removed what channels.${id} repeated of its default account, such as whom that one trusts`)

  const accounts = fieldsOf(channel.accounts)
  const account = fieldsOf(accounts[trimmedText(channel.defaultAccount) ?? "default"] ?? accounts.default)
  const missing = credentialsOf(messenger).filter(key => key in account && !(key in channel))
  if (!missing.length) return
  for (const key of missing) channel[key] = account[key]
  say(`Mirrored ${id} default account credentials to top-level channels.${id}`)
}

/** Replaces the older `allow` with `enabled` in a server's channels, so that a closed one stays closed. */
function replaceAllowFlags(discord: JsonObject, say: Say): void {
  const holders = [discord, ...objectsIn(discord.accounts).map(([, account]) => account)]
  const guilds = holders.flatMap(holder => objectsIn(holder.guilds))
  const rooms = guilds.flatMap(([, guild]) => objectsIn(guild.channels)).map(([, room]) => room)
  const older = rooms.filter(room => "allow" in room)
  for (const room of older) {
    if (room.allow === false) room.enabled ??= false
    delete room.allow
  }
  if (older.length) say("Removed incompatible Discord channel allow flags")
}

const objectsIn = (value: unknown): [string, JsonObject][] =>
  Object.entries(isPlainObject(value) ? value : {}).flatMap(([key, item]) =>
    isPlainObject(item) ? [[key, item] as [string, JsonObject]] : [],
  )
