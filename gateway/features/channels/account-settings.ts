import { isDeepStrictEqual } from "node:util"
import type { Config } from "../../config/config.ts"
import { objectOrEmpty, trimmedText } from "../../config/read-fields.ts"

/** An account as the user configured it. */
export type AccountSettings = {
  channelId: string
  accountId: string
  name: string
  /** The path of its fields in the configuration, such as "channels.telegram". */
  configPath: string
  /** The account's own fields, merged over those of the channel. */
  fields: Readonly<Record<string, unknown>>
}

/** Returns the accounts that aren't disabled, in the order of the configuration. */
export function configuredAccounts(config: Config): AccountSettings[] {
  const { channels = {} } = config
  return Object.entries(channels).flatMap(([channelId, section]) => {
    if (!section || section.enabled === false) return []
    const { accounts, defaultAccount, enabled, name, ...shared } = section
    const channelPath = `channels.${channelId}`
    const own = Object.entries(accounts ?? {}).filter(([, account]) => account)
    if (own.length) {
      const common = withoutRepeated(
        shared,
        objectOrEmpty(accounts?.[findDefaultAccountId(config, channelId)]),
      )
      return own.flatMap(([accountId, account]) => {
        const fields = { ...common, ...account }
        const isOff = account?.enabled === false
        const shown = account?.name ?? accountId
        return isOff
          ? []
          : { channelId, accountId, name: shown, configPath: `${channelPath}.accounts.${accountId}`, fields }
      })
    }
    // An empty section, without even `enabled`, configures no account.
    if (!Object.keys(shared).length && enabled === undefined) return []
    return [
      {
        channelId,
        accountId: "default",
        name: trimmedText(name) ?? "default",
        configPath: channelPath,
        fields: shared,
      },
    ]
  })
}

/**
 * Removes the fields that the channel only repeats from its default account. The application stores that account's
 * credentials in the channel, too, for programs that know only one account, and older versions repeated all fields.
 * Other accounts must not inherit them: they would log in with its key, and trust the same people.
 */
function withoutRepeated(fields: Record<string, unknown>, account: Record<string, unknown>) {
  return Object.fromEntries(
    Object.entries(fields).filter(([key, value]) => !isDeepStrictEqual(value, account[key])),
  )
}

/** Returns the default account of a messenger, by the same rule as the application's `defaultAccountIn`. */
export function findDefaultAccountId({ channels }: Config, channelId: string): string {
  const { accounts = {}, defaultAccount } = channels?.[channelId] ?? {}
  const others = Object.keys(accounts).sort((a, b) => a.localeCompare(b))
  const wanted = [trimmedText(defaultAccount), "default", ...others]
  return wanted.find(id => id && Object.hasOwn(accounts, id)) ?? "default"
}

/** Returns the ids in a setting, without "+". People write one, a list, numbers, and phone numbers with "+". */
export const idsIn = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [value]).flatMap(id => trimmedText(id)?.replace(/^\+/, "") ?? [])
