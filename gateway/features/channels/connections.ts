import { currentConfig } from "../../config/config.ts"
import type { Connection } from "./connection.ts"
import { defaultAccountId } from "./settings.ts"

/** By everything that the connection depends on: another setting is another connection. */
export const connections = new Map<string, Connection>()

export const findConnection = (
  channelId: string,
  accountId = defaultAccountId(currentConfig(), channelId),
): Connection | undefined =>
  [...connections.values()].find(
    ({ settings }) => settings.channelId === channelId && settings.accountId === accountId,
  )
