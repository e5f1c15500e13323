/*
 * Repairs the channels of a configuration in place and adds the configured ones to the plug-in
 * allowlist, reporting changes through `say`. Each channel passes through its repairs in a fixed
 * order, and objectsIn skips whatever isn't an object, so the steps needn't check for it.
 */
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { allowChannelPlugins } from "../config/channel-plugins.ts"
import type { Rule, Say } from "./rule.ts"

export const repairChannels: Rule = ({ channels }, say) => {
  for (const [id, channel] of objectsIn(channels)) {
    // Has to precede the mirroring, which then falls back to the account named `default`.
    if (id === "dingtalk" && "defaultAccount" in channel) {
      delete channel.defaultAccount
      say("Removed incompatible 'defaultAccount' from channels.dingtalk")
    }
    mirrorDefaultAccount(id, channel, say)
    if (id === "discord") replaceAllowFlags(channel, say)
  }
}

export const allowMessengers: Rule = (config, say) => {
  for (const id of allowChannelPlugins(config)) say(`Added configured channel "${id}" to plugins.allow`)
}

/**
 * Parts of the gateway look for the default account's fields in the channel itself. That this account is switched off
 * is no such field: the others go on.
 */
function mirrorDefaultAccount(id: string, channel: JsonObject, say: Say): void {
  const accounts = isPlainObject(channel.accounts) ? channel.accounts : {}
  // The name is trimmed, so `" work "` finds the account `work`. A name without an account falls
  // back to `default`.
  const chosen =
    typeof channel.defaultAccount === "string" ? accounts[channel.defaultAccount.trim()] : undefined
  const account = chosen ?? accounts.default
  if (!isPlainObject(account)) return
  // Fields that the channel already has are kept, so a second run finds nothing missing and stays
  // silent.
  const missing = Object.entries(account).filter(([key]) => key !== "enabled" && !(key in channel))
  if (!missing.length) return
  Object.assign(channel, Object.fromEntries(missing))
  say(`Mirrored ${id} default account credentials to top-level channels.${id}`)
}

/** A channel of a server that was closed with the older key stays closed. */
function replaceAllowFlags(discord: JsonObject, say: Say): void {
  // Servers can be listed in the channel itself and in each of its accounts.
  const holders = [discord, ...objectsIn(discord.accounts).map(([, account]) => account)]
  const guilds = holders.flatMap(holder => objectsIn(holder.guilds))
  const rooms = guilds.flatMap(([, guild]) => objectsIn(guild.channels)).map(([, room]) => room)
  const older = rooms.filter(room => "allow" in room)
  for (const room of older) {
    // `{ allow: false }` becomes `{ enabled: false }`, but an `enabled` that is already set wins.
    // `allow: true` is merely dropped.
    if (room.allow === false) room.enabled ??= false
    delete room.allow
  }
  if (older.length) say("Removed incompatible Discord channel allow flags")
}

const objectsIn = (value: unknown): [string, JsonObject][] =>
  Object.entries(isPlainObject(value) ? value : {}).flatMap(([key, item]) =>
    isPlainObject(item) ? [[key, item] as [string, JsonObject]] : [],
  )
