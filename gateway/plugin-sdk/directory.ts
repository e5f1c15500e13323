import { configSchema } from "../config/schema.ts"
import { configuredAccounts } from "../features/channels/account-settings.ts"

export type DirectoryRequest = {
  /** The content of the configuration file. */
  cfg: unknown
  /** If missing, all accounts are searched. */
  accountId?: string | null
  query?: string | null
  limit: number
}

export type DirectoryEntry = { id: string; kind: "user" | "channel" }

type Fields = Readonly<Record<string, unknown>>

/** Returns the recipients that a messenger's settings name, for the user to choose from. `find` reads their ids. */
export function listFromConfig(
  channelId: string,
  { cfg, accountId, query, limit }: DirectoryRequest,
  kind: DirectoryEntry["kind"],
  find: (fields: Fields) => string[],
): DirectoryEntry[] {
  const accounts = configuredAccounts(configSchema.parse(cfg)).filter(
    account => account.channelId === channelId && (!accountId || account.accountId === accountId),
  )
  const wanted = query?.trim().toLowerCase() ?? ""
  const ids = new Set(accounts.flatMap(({ fields }) => find(fields)))
  return [...ids]
    .filter(id => id.toLowerCase().includes(wanted))
    .slice(0, limit)
    .map(id => ({ id, kind }))
}
