import { broadcast } from "../../server/connection.ts"
import type { ConnectionStatus } from "./connection.ts"
import { connections } from "./connections.ts"

/** The last news of each messenger: its status, and what there is to say of its accounts. */
const told = new Map<string, string>()

/** The best of its accounts stands for a messenger. */
const order: ConnectionStatus[] = ["disconnected", "error", "connecting", "connected"]

/** Tells the clients which messengers have come or gone, or have something else to say. */
export function tellStatus() {
  const found = new Map([...told.keys()].map(id => [id, "disconnected" as ConnectionStatus]))
  for (const { channel, status } of connections.values()) {
    if (order.indexOf(status) >= order.indexOf(found.get(channel.id) ?? "disconnected"))
      found.set(channel.id, status)
  }
  for (const [channelId, status] of found) {
    const own = [...connections.values()].filter(({ channel }) => channel.id === channelId)
    const news = [status, ...own.map(({ problem }) => problem)].join("\n")
    if (told.get(channelId) === news) continue
    told.set(channelId, news)
    broadcast("channel.status", { channelId, status })
  }
}
