import { broadcast } from "../../server/connection.ts"
import type { ConnectionStatus } from "./connection.ts"
import { connections } from "./connections.ts"

const told = new Map<string, ConnectionStatus>()

/** The best of its accounts stands for a messenger. */
const order: ConnectionStatus[] = ["disconnected", "error", "connecting", "connected"]

/** Tells the clients which messengers have come or gone. */
export function tellStatus() {
  const found = new Map([...told.keys()].map(id => [id, "disconnected" as ConnectionStatus]))
  for (const { channel, status } of connections.values()) {
    if (order.indexOf(status) >= order.indexOf(found.get(channel.id) ?? "disconnected"))
      found.set(channel.id, status)
  }
  for (const [channelId, status] of found) {
    if (told.get(channelId) === status) continue
    told.set(channelId, status)
    broadcast("channel.status", { channelId, status })
  }
}
