import { currentConfig, onConfigChange } from "../../config/config.ts"
import { log } from "../../core/log.ts"
import { usableChannel } from "./available.ts"
import { Connection } from "./connection.ts"
import { connections } from "./connections.ts"
import { mutePackageLogs } from "./mute-package-logs.ts"
import { notifyStatus } from "./notify-status.ts"
import { accountProblem, loginOf } from "./problems.ts"
import { receive } from "./receive.ts"
import { answerLeftOver } from "./send-reply.ts"
import { type AccountSettings, configuredAccounts } from "./settings.ts"

let stopFollowing = () => {}

/** Connects the configured accounts, and follows changes of the settings. */
export function startChannels() {
  const { BRANTLIX_SKIP_CHANNELS, MIRROWIX_SKIP_CHANNELS } = process.env
  if (BRANTLIX_SKIP_CHANNELS === "1" || MIRROWIX_SKIP_CHANNELS === "1") return
  stopFollowing = onConfigChange(syncConnections)
  syncConnections()
  answerLeftOver()
}

export async function stopChannels() {
  stopFollowing()
  await Promise.all([...connections.values()].map(close))
}

function syncConnections() {
  const wanted = new Map(configuredAccounts(currentConfig()).map(account => [keyOf(account), account]))
  for (const [key, connection] of connections) {
    if (wanted.has(key)) continue
    connections.delete(key)
    close(connection)
  }
  for (const [key, account] of wanted) {
    const channel = usableChannel(account.channelId)
    if (connections.has(key) || !channel || accountProblem(account)) continue
    mutePackageLogs()
    const connection = new Connection(channel, account, { received: receive, changed: notifyStatus })
    connections.set(key, connection)
    connection.open().catch(() => {})
  }
  notifyStatus()
}

function keyOf(account: AccountSettings): string {
  const channel = usableChannel(account.channelId)
  return JSON.stringify([account, channel && loginOf(channel, account)])
}

const close = (connection: Connection) =>
  connection.close().catch(error => log.error(`${connection.channel.id}: closing failed: ${error.message}`))
