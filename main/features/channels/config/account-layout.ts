import { defaultAccountId } from "../../../../common/channel-types.ts"
import { fieldsOf, type JsonObject } from "../../../core/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { accountIdsIn, defaultAccountIn, notOfAccounts } from "../../../gateway/config/channel-lists.ts"
import type { Messenger } from "../messengers/messenger.ts"

/**
 * Parts of the gateway look for the default account's fields in the channel itself, so these stand there a second time.
 * Older versions knew one account for each channel, and its fields stood only there.
 */

/** Leaves the fields in the accounts alone, for a look at them or a change, and answers these. */
export function gatherAccounts(channel: JsonObject, messenger: Messenger): JsonObject {
  const accounts = fieldsOf(channel.accounts)
  channel.accounts = accounts
  const fields = takeFields(channel, messenger)
  if (!Object.keys(fields).length) return accounts
  const owner = findOwner(fields, channel, messenger)
  const { enabled, defaultAccount } = channel
  const older = accounts[owner] ?? (enabled === undefined ? {} : { enabled })
  accounts[owner] = { ...fields, ...fieldsOf(older) }
  if (!Object.hasOwn(accounts, trimmedText(defaultAccount) ?? "")) channel.defaultAccount = owner
  return accounts
}

export function mirrorDefaultAccount(channel: JsonObject, { sharedFields = [] }: Messenger): void {
  channel.defaultAccount = defaultAccountIn(channel)
  const account = fieldsOf(fieldsOf(channel.accounts)[defaultAccountIn(channel)])
  for (const [key, value] of Object.entries(account)) {
    // That this account is switched off doesn't concern the others.
    if (key !== "enabled" && !sharedFields.includes(key)) channel[key] = value
  }
}

function takeFields(channel: JsonObject, { sharedFields = [] }: Messenger): JsonObject {
  const keys = Object.keys(channel).filter(key => !notOfAccounts.includes(key) && !sharedFields.includes(key))
  const fields = Object.fromEntries(keys.map(key => [key, channel[key]]))
  for (const key of keys) delete channel[key]
  return fields
}

/** The account that the channel's own fields repeat, whatever was changed in them by hand since. */
function findOwner(fields: JsonObject, channel: JsonObject, { credential }: Messenger): string {
  const ids = accountIdsIn(channel)
  if (!ids.length) return defaultAccountId
  const bot = credential && trimmedText(fields[credential.key])
  const isSameBot = (id: string) =>
    trimmedText(fieldsOf(fieldsOf(channel.accounts)[id])[credential!.key]) === bot
  const same = bot && ids.find(isSameBot)
  if (same) return same
  const named = trimmedText(channel.defaultAccount)
  if (named && ids.includes(named)) return named
  // A bot that none of the accounts has is one itself.
  return bot ? defaultAccountId : defaultAccountIn(channel)
}
