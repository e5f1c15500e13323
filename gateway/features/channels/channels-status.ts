import { currentConfig, refreshConfig } from "../../config/config.ts"
import { messageOf } from "../../core/error-message.ts"
import type { AccountConnection } from "./account-connection.ts"
import { type AccountSettings, configuredAccounts, findDefaultAccountId } from "./account-settings.ts"
import { findConnection } from "./find-connection.ts"
import { accountProblem } from "./problems.ts"
import { whyRestartWaits, whyUnusable } from "./usable-channels.ts"
import { withTimeout } from "./with-timeout.ts"

/** Milliseconds. The application's own timeout is five seconds. */
const probeTimeoutMs = 4000

/** Returns the status of all configured accounts. With `probe`, checks all connections as well, in parallel. */
export async function channelsStatus(probe: boolean) {
  // The application has often just changed the accounts when it requests their status.
  refreshConfig()
  const accounts = await Promise.all(
    configuredAccounts(currentConfig()).map(async account => ({
      channelId: account.channelId,
      ...(await accountStatus(account, probe)),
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
      [...byChannel.keys()].map(id => [id, findDefaultAccountId(currentConfig(), id)]),
    ),
  }
}

async function accountStatus(account: AccountSettings, probe: boolean) {
  const connection = findConnection(account.channelId, account.accountId)
  const { isConnected = false, lastInboundAt, lastOutboundAt, lastConnectedAt } = connection ?? {}
  return {
    accountId: account.accountId,
    name: account.name,
    // The application reads these four fields. This gateway lists only configured accounts, and has one state for them.
    configured: true,
    connected: isConnected,
    running: isConnected,
    linked: isConnected,
    lastError: connection ? connection.problem : whyNotConnected(account),
    ...(probe && connection && { probe: await probeConnection(connection) }),
    lastInboundAt,
    lastOutboundAt,
    lastConnectedAt,
  }
}

/**
 * Returns why an account has no connection, or undefined if the application is about to restart the gateway for it: if
 * no account was configured, the gateway was started with `BRANTLIX_SKIP_CHANNELS`, and only its next start connects
 * one that was added since.
 */
const whyNotConnected = (account: AccountSettings) =>
  whyUnusable(account.channelId) ?? accountProblem(account) ?? whyRestartWaits(account.channelId)

const probeConnection = (connection: AccountConnection): Promise<{ ok: boolean; error?: string }> =>
  withTimeout(probeTimeoutMs, connection.check(), "No answer").then(
    () => ({ ok: true }),
    error => ({ ok: false, error: messageOf(error) }),
  )
