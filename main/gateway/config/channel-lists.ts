import { readdirSync } from "node:fs"
import { join } from "node:path"
import { defaultAccountId } from "../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { trimmedText } from "../../core/text-of.ts"
import { readJsonObject } from "./json-files.ts"
import { getBrantlixConfigPath, getBrantlixStateDir } from "./paths.ts"
import { mergePrivateConfig } from "./private-config.ts"

/** The fields of a channel as a whole. Any other field can be a setting of its accounts. */
export const channelOwnFields: readonly string[] = ["accounts", "defaultAccount", "enabled"]

export interface ChannelAccountList {
  defaultAccountId: string
  /** Sorted by name, but with "default" first. */
  accountIds: string[]
}

/** Returns the ids of the enabled channels that have any settings. */
export function listConfiguredChannels(config: JsonObject): string[] {
  const ids = channelsIn(config).flatMap(([id, channel]) => (Object.keys(channel).length ? [id] : []))
  // WhatsApp needs no settings, only a login.
  return ids.includes("whatsapp") || !hasWhatsAppLogin() ? ids : [...ids, "whatsapp"]
}

/**
 * Reads the configuration and lists its channels. Throws if the file is corrupt: the gateway then uses its last good
 * copy, which can have other channels.
 */
export async function readConfiguredChannels(): Promise<{ config: JsonObject; channels: string[] }> {
  const config = await mergePrivateConfig(await readJsonObject(getBrantlixConfigPath()))
  return { config, channels: listConfiguredChannels(config) }
}

/**
 * Returns, by channel id, the accounts of each enabled channel that has settings. Without accounts of its own, a
 * channel has the default one.
 */
export function listChannelAccounts(config: JsonObject): Record<string, ChannelAccountList> {
  return Object.fromEntries(
    channelsIn(config).flatMap(([id, channel]) => {
      const accountIds = accountIdsIn(channel)
      const hasFields = Object.keys(channel).some(key => !channelOwnFields.includes(key))
      if (!accountIds.length && !hasFields) return []
      const list = accountIds.length ? accountIds : [defaultAccountId]
      return [[id, { defaultAccountId: defaultAccountIn(channel), accountIds: list }]]
    }),
  )
}

export function accountIdsIn({ accounts }: JsonObject): string[] {
  const rank = (id: string) => (id === defaultAccountId ? 0 : 1)
  const ids = Object.keys(fieldsOf(accounts)).filter(id => id.trim())
  return ids.toSorted((a, b) => rank(a) - rank(b) || a.localeCompare(b))
}

export function defaultAccountIn(channel: JsonObject): string {
  const ids = accountIdsIn(channel)
  const wanted = trimmedText(channel.defaultAccount) ?? defaultAccountId
  return ids.length && !ids.includes(wanted) ? ids[0]! : wanted
}

function channelsIn(config: JsonObject): [string, JsonObject][] {
  const channels = isPlainObject(config.channels) ? Object.entries(config.channels) : []
  return channels.filter(
    (entry): entry is [string, JsonObject] => isPlainObject(entry[1]) && entry[1].enabled !== false,
  )
}

/**
 * Whether there is a login in the state folder. The application stores new logins in the home folder, where none is
 * looked for: after a login, the page saves the channel's settings as well.
 */
function hasWhatsAppLogin(): boolean {
  try {
    const folder = join(getBrantlixStateDir(), "credentials", "whatsapp")
    return readdirSync(folder, { withFileTypes: true }).some(entry => entry.isDirectory())
  } catch {
    return false
  }
}
