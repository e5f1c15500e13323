import { broadcast } from "../../server/connection.ts"
import type { ConnectionStatus } from "./account-connection.ts"
import { accountConnections } from "./find-connection.ts"

/** What clients were last told of each messenger: its status, and the problems of its accounts. */
const lastNotified = new Map<string, string>()

/** From worst to best. A messenger has the status of its best account. */
const worstToBest: ConnectionStatus[] = ["disconnected", "error", "connecting", "connected"]

/** Emits `channel.status` for all messengers whose status or problems have changed. */
export function notifyStatus() {
  const found = new Map([...lastNotified.keys()].map(id => [id, "disconnected" as ConnectionStatus]))
  for (const { channel, status } of accountConnections.values()) {
    if (worstToBest.indexOf(status) >= worstToBest.indexOf(found.get(channel.id) ?? "disconnected"))
      found.set(channel.id, status)
  }
  for (const [channelId, status] of found) {
    const own = [...accountConnections.values()].filter(({ channel }) => channel.id === channelId)
    const news = [status, ...own.map(({ problem }) => problem)].join("\n")
    if (lastNotified.get(channelId) === news) continue
    lastNotified.set(channelId, news)
    broadcast("channel.status", { channelId, status })
  }
}
