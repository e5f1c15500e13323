import { currentConfig } from "../../config/config.ts"
import type { AccountConnection } from "./account-connection.ts"
import { findDefaultAccountId } from "./account-settings.ts"

/** The connections, by account, settings and credentials: if any of these changes, the account gets a new one. */
export const accountConnections = new Map<string, AccountConnection>()

/** Returns the connection of an account (the default one if none is named), or undefined if it has none. */
export const findConnection = (
  channelId: string,
  accountId = findDefaultAccountId(currentConfig(), channelId),
): AccountConnection | undefined =>
  [...accountConnections.values()].find(
    ({ settings }) => settings.channelId === channelId && settings.accountId === accountId,
  )
