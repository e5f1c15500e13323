import { isDeepStrictEqual } from "node:util"
import { defaultAccountId } from "../../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../core/plain-object.ts"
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
  const repeated = fieldsOf(accounts[defaultAccountIn(channel)])
  const fields = takeFields(channel, messenger)
  if (!Object.keys(fields).length) return accounts
  const owner = findOwner(fields, channel, messenger)
  for (const [id, account] of Object.entries(accounts)) {
    const withheld = id === owner ? [] : ofOneAccount(messenger)
    if (isPlainObject(account)) accounts[id] = { ...withoutRepeated(fields, repeated, withheld), ...account }
  }
  const { enabled, defaultAccount } = channel
  if (!isPlainObject(accounts[owner]))
    accounts[owner] = { ...fields, ...(enabled !== undefined && { enabled }) }
  if (!Object.hasOwn(accounts, trimmedText(defaultAccount) ?? "")) channel.defaultAccount = owner
  return accounts
}

export function mirrorDefaultAccount(channel: JsonObject, { sharedFields = [] }: Messenger): void {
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

/**
 * What people write into the channel holds for every account that says nothing else: whom the bots trust, for instance.
 * What the default account has as well is only its copy, and another bot must not trust whom this one trusts. The
 * gateway reads it so, too.
 */
export const withoutRepeated = (
  fields: JsonObject,
  repeated: JsonObject,
  withheld: unknown[] = [],
): JsonObject =>
  Object.fromEntries(
    Object.entries(fields).filter(
      ([key, value]) => !withheld.includes(key) && !isDeepStrictEqual(value, repeated[key]),
    ),
  )

const ofOneAccount = ({ credential }: Messenger) => ["name", credential?.key, credential?.secret]

/** The account that the channel's own fields repeat, whatever was changed in them by hand since. */
function findOwner(fields: JsonObject, channel: JsonObject, { credential }: Messenger): string {
  const ids = accountIdsIn(channel)
  if (!ids.length) return defaultAccountId
  const botIn = (account: unknown) => credential && String(fieldsOf(account)[credential.key] ?? "").trim()
  const bot = botIn(fields)
  const withBot = (wanted: string) => ids.find(id => botIn(fieldsOf(channel.accounts)[id]) === wanted)
  // An account without a bot of its own has that of the channel.
  const same = bot && (withBot(bot) ?? withBot(""))
  if (same) return same
  const named = trimmedText(channel.defaultAccount)
  if (named && ids.includes(named)) return named
  // A bot that none of the accounts has is one itself.
  return bot ? defaultAccountId : defaultAccountIn(channel)
}
