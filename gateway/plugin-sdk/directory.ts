import { configSchema } from "../config/schema.ts"
import { configuredAccounts } from "../features/channels/settings.ts"

export type DirectoryRequest = {
  /** The configuration as it stands in its file. */
  cfg: unknown
  /** All accounts when absent. */
  accountId?: string | null
  query?: string | null
  limit: number
}

export type DirectoryEntry = {
  id: string
  name?: string
  handle?: string
  kind: "user" | "group" | "channel"
}

type Fields = Readonly<Record<string, unknown>>

/** Whom the settings of a messenger name, as a list to choose a recipient from. */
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
