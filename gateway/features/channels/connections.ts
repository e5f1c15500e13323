import { currentConfig } from "../../config/config.ts"
import type { Connection } from "./connection.ts"
import { defaultAccountId } from "./settings.ts"

/** By account, settings and credentials: if any of these changes, the account gets a new connection. */
export const connections = new Map<string, Connection>()

export const findConnection = (
  channelId: string,
  accountId = defaultAccountId(currentConfig(), channelId),
): Connection | undefined =>
  [...connections.values()].find(
    ({ settings }) => settings.channelId === channelId && settings.accountId === accountId,
  )
