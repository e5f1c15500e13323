import { currentConfig, refreshConfig } from "../../config/config.ts"
import { messageOf } from "../../core/error-message.ts"
import { whyNotYet, whyUnusable } from "./available.ts"
import type { Connection } from "./connection.ts"
import { findConnection } from "./connections.ts"
import { accountProblem } from "./problems.ts"
import { type AccountSettings, configuredAccounts, defaultAccountId } from "./settings.ts"
import { withTimeout } from "./with-timeout.ts"

/** The caller waits five seconds. */
const probeLimitMs = 4000

/** Every configured account, and how it does. With `probe` each service is asked too, all at once. */
export async function channelsStatus(probe: boolean) {
  // Who asks has often just changed the accounts.
  refreshConfig()
  const accounts = await Promise.all(
    configuredAccounts(currentConfig()).map(async account => ({
      channelId: account.channelId,
      ...(await describe(account, probe)),
    })),
  )
  const byChannel = Map.groupBy(accounts, ({ channelId }) => channelId)
  const channels = [...byChannel].map(([id, all]) => {
    const running = all.some(account => account.running)
    return [id, { configured: true, running, error: running ? undefined : all[0]!.lastError }]
  })
  return {
    channelOrder: [...byChannel.keys()],
    channels: Object.fromEntries(channels),
    channelAccounts: Object.fromEntries(
      [...byChannel].map(([id, all]) => [id, all.map(({ channelId, ...account }) => account)]),
    ),
    channelDefaultAccountId: Object.fromEntries(
      [...byChannel.keys()].map(id => [id, defaultAccountId(currentConfig(), id)]),
    ),
  }
}

async function describe(account: AccountSettings, probe: boolean) {
  const connection = findConnection(account.channelId, account.accountId)
  const { isConnected = false, lastInboundAt, lastOutboundAt, lastConnectedAt } = connection ?? {}
  return {
    accountId: account.accountId,
    name: account.name,
    configured: true,
    connected: isConnected,
    running: isConnected,
    linked: isConnected,
    lastError: connection ? connection.problem : whyNotConnected(account),
    ...(probe && connection && { probe: await ask(connection) }),
    lastInboundAt,
    lastOutboundAt,
    lastConnectedAt,
  }
}

/** A gateway that had no account at its start connects none later. */
const whyNotConnected = (account: AccountSettings) =>
  whyUnusable(account.channelId) ?? accountProblem(account) ?? whyNotYet(account.channelId)

const ask = (connection: Connection): Promise<{ ok: boolean; error?: string }> =>
  withTimeout(probeLimitMs, connection.check(), "No answer").then(
    () => ({ ok: true }),
    error => ({ ok: false, error: messageOf(error) }),
  )
