/**
 * The gateway applies a channel's own fields to all of its accounts. Older versions of the application used them
 * differently: the first ones for a channel's only account, later ones for a copy of the default account.
 */

import { isDeepStrictEqual } from "node:util"
import { defaultAccountId } from "../../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../../common/plain-object.ts"
import { trimmedText } from "../../../core/text-of.ts"
import { accountIdsIn, channelOwnFields, defaultAccountIn } from "../../../gateway/config/channel-lists.ts"
import type { Messenger } from "../messengers/messenger.ts"

/**
 * Moves the channel's own fields into its accounts, so that they can be read or changed there, and returns the
 * accounts.
 */
export function moveFieldsToAccounts(channel: JsonObject, messenger: Messenger): JsonObject {
  const accounts = fieldsOf(channel.accounts)
  channel.accounts = accounts
  const copiedAccount = defaultAccountOf(channel)
  const fields = takeFields(channel, messenger)
  if (!Object.keys(fields).length) return accounts
  const copiedId = findCopiedAccount(fields, channel, messenger)
  for (const [id, account] of Object.entries(accounts)) {
    const excludedKeys = id === copiedId ? [] : accountOnlyFields(messenger)
    if (isPlainObject(account))
      accounts[id] = { ...withoutCopiedFields(fields, copiedAccount, excludedKeys), ...account }
  }
  const { enabled, defaultAccount } = channel
  if (!isPlainObject(accounts[copiedId]))
    accounts[copiedId] = { ...fields, ...(enabled !== undefined && { enabled }) }
  if (!Object.hasOwn(accounts, trimmedText(defaultAccount) ?? "")) channel.defaultAccount = copiedId
  return accounts
}

/**
 * Copies the default account's credentials into the channel, where programs look that only support one account. Nothing
 * else is copied: the gateway would apply a copied allowlist to all bots, even after the account itself no longer
 * trusts somebody.
 */
export function copyCredentials(channel: JsonObject, messenger: Messenger): void {
  const account = defaultAccountOf(channel)
  for (const key of credentialsOf(messenger)) if (key in account) channel[key] = account[key]
}

/**
 * Removes what older versions copied from the default account. A field whose value differs by now stays, since the user
 * may have set it.
 */
export function removeCopiedFields(channel: JsonObject, messenger: Messenger): boolean {
  const account = defaultAccountOf(channel)
  const copiedKeys = fieldsOfAccounts(channel, messenger).filter(
    key => !credentialsOf(messenger).includes(key) && isDeepStrictEqual(channel[key], account[key]),
  )
  for (const key of copiedKeys) delete channel[key]
  return copiedKeys.length > 0
}

const defaultAccountOf = (channel: JsonObject) =>
  fieldsOf(fieldsOf(channel.accounts)[defaultAccountIn(channel)])

export const credentialsOf = ({ credential }: Messenger): string[] =>
  [credential?.key, credential?.secret].flatMap(key => key ?? [])

const fieldsOfAccounts = (channel: JsonObject, { sharedFields = [] }: Messenger): string[] =>
  Object.keys(channel).filter(key => !channelOwnFields.includes(key) && !sharedFields.includes(key))

function takeFields(channel: JsonObject, messenger: Messenger): JsonObject {
  const keys = fieldsOfAccounts(channel, messenger)
  const fields = Object.fromEntries(keys.map(key => [key, channel[key]]))
  for (const key of keys) delete channel[key]
  return fields
}

/**
 * Returns the channel's fields that apply to every account without a value of its own, such as an allowlist that was
 * written by hand. A field with the same value as in the default account is only a copy of it, and is left out: another
 * bot must not trust the people whom that account trusts. The gateway reads the fields in the same way.
 */
export const withoutCopiedFields = (
  fields: JsonObject,
  copiedAccount: JsonObject,
  excludedKeys: unknown[] = [],
): JsonObject =>
  Object.fromEntries(
    Object.entries(fields).filter(
      ([key, value]) => !excludedKeys.includes(key) && !isDeepStrictEqual(value, copiedAccount[key]),
    ),
  )

const accountOnlyFields = (messenger: Messenger) => ["name", ...credentialsOf(messenger)]

/** Finds the account that the channel's own fields were copied from, even if they have been changed by hand since. */
function findCopiedAccount(fields: JsonObject, channel: JsonObject, { credential }: Messenger): string {
  const ids = accountIdsIn(channel)
  if (!ids.length) return defaultAccountId
  const botIn = (account: unknown) => credential && String(fieldsOf(account)[credential.key] ?? "").trim()
  const bot = botIn(fields)
  const withBot = (wanted: string) => ids.find(id => botIn(fieldsOf(channel.accounts)[id]) === wanted)
  // An account without a bot of its own uses the channel's.
  const same = bot && (withBot(bot) ?? withBot(""))
  if (same) return same
  const named = trimmedText(channel.defaultAccount)
  if (named && ids.includes(named)) return named
  // A bot that no account has is an account itself.
  return bot ? defaultAccountId : defaultAccountIn(channel)
}
