import { isDeepStrictEqual } from "node:util"
import { defaultAccountId } from "../../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../core/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { accountIdsIn, defaultAccountIn, notOfAccounts } from "../../../gateway/config/channel-lists.ts"
import type { Messenger } from "../messengers/messenger.ts"

/**
 * The gateway takes the channel's own fields for common to all accounts. Older versions knew one account for each
 * channel, whose fields stood only there, and later ones repeated all fields of the default account.
 */

/** Leaves the fields in the accounts alone, for a look at them or a change, and answers these. */
export function gatherAccounts(channel: JsonObject, messenger: Messenger): JsonObject {
  const accounts = fieldsOf(channel.accounts)
  channel.accounts = accounts
  const repeated = defaultAccountOf(channel)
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

/**
 * Programs that know one account look for its credentials in the channel. Nothing else is repeated there: once the
 * account trusts somebody no longer, its copy would go on doing so, for every other bot as well.
 */
export function repeatCredentials(channel: JsonObject, messenger: Messenger): void {
  const account = defaultAccountOf(channel)
  for (const key of credentialsOf(messenger)) if (key in account) channel[key] = account[key]
}

/** Takes away what older versions repeated. A field that has another value by now may be the user's wish. */
export function dropRepeatedFields(channel: JsonObject, messenger: Messenger): boolean {
  const account = defaultAccountOf(channel)
  const repeated = fieldsOfAccounts(channel, messenger).filter(
    key => !credentialsOf(messenger).includes(key) && isDeepStrictEqual(channel[key], account[key]),
  )
  for (const key of repeated) delete channel[key]
  return repeated.length > 0
}

const defaultAccountOf = (channel: JsonObject) =>
  fieldsOf(fieldsOf(channel.accounts)[defaultAccountIn(channel)])

export const credentialsOf = ({ credential }: Messenger): string[] =>
  [credential?.key, credential?.secret].flatMap(key => key ?? [])

const fieldsOfAccounts = (channel: JsonObject, { sharedFields = [] }: Messenger): string[] =>
  Object.keys(channel).filter(key => !notOfAccounts.includes(key) && !sharedFields.includes(key))

function takeFields(channel: JsonObject, messenger: Messenger): JsonObject {
  const keys = fieldsOfAccounts(channel, messenger)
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

const ofOneAccount = (messenger: Messenger) => ["name", ...credentialsOf(messenger)]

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
