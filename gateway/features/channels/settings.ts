import { isDeepStrictEqual } from "node:util"
import type { Config } from "../../config/config.ts"
import { isObject } from "../../config/parse.ts"

/** An account as the user configured it. */
export type AccountSettings = {
  channelId: string
  accountId: string
  name: string
  /** Where its fields stand in the file: "channels.telegram". */
  place: string
  /** Its own fields, laid over those of the channel. */
  fields: Readonly<Record<string, unknown>>
}

/** The accounts that are switched on, in the order of the file. */
export function configuredAccounts(config: Config): AccountSettings[] {
  const { channels = {} } = config
  return Object.entries(channels).flatMap(([channelId, section]) => {
    if (!section || section.enabled === false) return []
    const { accounts, defaultAccount, enabled, name, ...shared } = section
    const place = `channels.${channelId}`
    const own = Object.entries(accounts ?? {}).filter(([, account]) => account)
    if (own.length) {
      const common = withoutRepeated(shared, partOf(accounts?.[defaultAccountId(config, channelId)]))
      return own.flatMap(([accountId, account]) => {
        const fields = { ...common, ...account }
        const isOff = account?.enabled === false
        const shown = account?.name ?? accountId
        return isOff
          ? []
          : { channelId, accountId, name: shown, place: `${place}.accounts.${accountId}`, fields }
      })
    }
    // What is left of a channel says nothing, not even "on".
    if (!Object.keys(shared).length && enabled === undefined) return []
    return [{ channelId, accountId: "default", name: textOf(name) ?? "default", place, fields: shared }]
  })
}

/**
 * The application repeats the default account's credentials in the channel, for programs that know only one account,
 * and older versions of it repeated all fields. They are not meant for the others: these would answer with its key, and
 * trust whom it trusts.
 */
function withoutRepeated(fields: Record<string, unknown>, account: Record<string, unknown>) {
  return Object.fromEntries(
    Object.entries(fields).filter(([key, value]) => !isDeepStrictEqual(value, account[key])),
  )
}

/** The application chooses in the same order. */
export function defaultAccountId({ channels }: Config, channelId: string): string {
  const { accounts = {}, defaultAccount } = channels?.[channelId] ?? {}
  const others = Object.keys(accounts).sort((a, b) => a.localeCompare(b))
  const wanted = [textOf(defaultAccount), "default", ...others]
  return wanted.find(id => id && Object.hasOwn(accounts, id)) ?? "default"
}

/** A text without blanks around it; nothing when it is blank or none. People also write numbers. */
export function textOf(value: unknown): string | undefined {
  const isText = typeof value === "string" || typeof value === "number"
  return (isText && String(value).trim()) || undefined
}

/** A list of ids, as people write them: a single one, numbers, phone numbers with and without "+". */
export const idsIn = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value]).flatMap(id => textOf(id)?.replace(/^\+/, "") ?? [])

export const partOf = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {})
