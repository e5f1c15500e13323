import { currentConfig } from "../../config/config.ts"
import { configuredAccounts } from "./account-settings.ts"
import { findConnection } from "./find-connection.ts"
import { accountProblem } from "./problems.ts"
import { whyUnusable } from "./usable-channels.ts"

/**
 * Reconnects an account. `channelId` is "telegram-work": the id of a messenger, which can contain hyphens itself, and
 * that of an account.
 */
export async function reconnect(channelId: string) {
  const accounts = configuredAccounts(currentConfig())
  const account =
    accounts.find(account => channelId === `${account.channelId}-${account.accountId}`) ??
    accounts.find(account => channelId === account.channelId)
  if (!account) throw new Error(`No account ${channelId} is configured and switched on`)
  const connection = findConnection(account.channelId, account.accountId)
  const problem = whyUnusable(account.channelId) ?? accountProblem(account)
  if (!connection) throw new Error(problem ?? `${channelId} was not connected at the start`)
  await connection.open()
}
