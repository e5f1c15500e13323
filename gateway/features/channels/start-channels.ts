import { currentConfig, onConfigChange } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { AccountConnection } from "./account-connection.ts"
import { type AccountSettings, configuredAccounts } from "./account-settings.ts"
import { accountConnections } from "./find-connection.ts"
import { mutePackageLogs } from "./mute-package-logs.ts"
import { notifyStatus } from "./notify-status.ts"
import { accountProblem, loginOf } from "./problems.ts"
import { receive } from "./receive.ts"
import { replyToLeftoverMessages } from "./send-reply.ts"
import { usableChannel } from "./usable-channels.ts"

let stopFollowing = () => {}

/** Connects the configured accounts, and follows changes of the settings. */
export function startChannels() {
  const { BRANTLIX_SKIP_CHANNELS, MIRROWIX_SKIP_CHANNELS } = process.env
  if (BRANTLIX_SKIP_CHANNELS === "1" || MIRROWIX_SKIP_CHANNELS === "1") return
  stopFollowing = onConfigChange(syncConnections)
  syncConnections()
  replyToLeftoverMessages()
}

export async function stopChannels() {
  stopFollowing()
  await Promise.all([...accountConnections.values()].map(close))
}

function syncConnections() {
  const wanted = new Map(configuredAccounts(currentConfig()).map(account => [keyOf(account), account]))
  for (const [key, connection] of accountConnections) {
    if (wanted.has(key)) continue
    accountConnections.delete(key)
    close(connection)
  }
  for (const [key, account] of wanted) {
    const channel = usableChannel(account.channelId)
    if (accountConnections.has(key) || !channel || accountProblem(account)) continue
    mutePackageLogs()
    const connection = new AccountConnection(channel, account, { received: receive, changed: notifyStatus })
    accountConnections.set(key, connection)
    connection.open().catch(() => {})
  }
  notifyStatus()
}

function keyOf(account: AccountSettings): string {
  const channel = usableChannel(account.channelId)
  return JSON.stringify([account, channel && loginOf(channel, account)])
}

const close = (connection: AccountConnection) =>
  connection.close().catch(error => log.error(`${connection.channel.id}: closing failed: ${error.message}`))
