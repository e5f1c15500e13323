/**
 * The application without its window: the real manager and the real shutdown, in a process of its own that the fault
 * tests can freeze and kill. It receives commands over its IPC channel, and reports every status.
 */

import { subscribe } from "node:diagnostics_channel"
import type { Socket } from "node:net"
import { shutdownTasks } from "../../../core/shutdown/shutdown-tasks.ts"
import { stopEverything } from "../../../core/shutdown/stop-everything.ts"
import type { Parts } from "../../../feature.ts"
import { gateway } from "../../index.ts"
import { GatewayManager } from "../gateway-manager.ts"
import { sleep } from "../sleep.ts"

let preparationMs = 0

const manager = new GatewayManager({
  beforeLaunch: () => sleep(preparationMs),
  timings: {
    heartbeatInterval: 1000,
    heartbeatTimeout: 500,
    heartbeatEvidenceTimeout: 2000,
    shutdownRequestTimeout: 1000,
    reloadMinConnectionAge: 0,
  },
})

const sockets = new Set<Socket>()
subscribe("net.client.socket", message => {
  const { socket } = message as { socket: Socket }
  sockets.add(socket)
  socket.once("close", () => sockets.delete(socket))
})

const commands = {
  /** Leaves time for a stop between the decision to launch and the launch itself. */
  async prepareSlowly() {
    preparationMs = 200
  },
  start: () => manager.start(),
  stop: () => manager.stop(),
  reload: () => manager.reload(),
  health: () => manager.rpc("health", {}),
  async cutConnection() {
    for (const socket of sockets) socket.resetAndDestroy()
  },
  async quit() {
    await stopEverything(shutdownTasks({ features: [gateway], gatewayManager: manager } as unknown as Parts))
    process.exit(0)
  },
}

export type HostCommand = keyof typeof commands

manager.on("status", status => process.send?.({ status }))
process.on("message", async ({ id, command }: { id: number; command: HostCommand }) => {
  try {
    await commands[command]()
    process.send?.({ id })
  } catch (error) {
    process.send?.({ id, error: String(error) })
  }
})
