import type { GatewayCore } from "../../core.ts"
import { GatewayLifecycleController } from "../../lifecycle-epoch.ts"
import { GatewayStatusHolder } from "../../status-holder.ts"
import { gatewayTimings } from "../../timings.ts"
import { ChangeRestarts } from "../change-restarts.ts"
import { Restarts } from "../restarts.ts"

/** A running gateway that needs one second to start. */
export function runningGateway() {
  const seen = { starts: 0, isStarting: false, isWorking: false }
  const core = {
    autoRecovery: true,
    timings: gatewayTimings,
    epoch: new GatewayLifecycleController(),
    status: new GatewayStatusHolder(18789, { emitStatus() {}, onTransition() {} }),
    connection: { isSendingMessage: false },
    supervision: {
      get hasActiveRuns() {
        return seen.isWorking
      },
    },
  } as unknown as GatewayCore
  core.status.set({ state: "running", gatewayReady: true })
  const restarts: Restarts = new Restarts(core, {
    isStarting: () => seen.isStarting,
    async stop() {
      core.epoch.bump("stop")
      core.autoRecovery = false
      changes.cancel()
      core.status.set({ state: "stopped", gatewayReady: undefined })
    },
    async start() {
      seen.starts += 1
      core.autoRecovery = true
      await new Promise(resolve => setTimeout(resolve, 1000))
      core.status.set({ state: "running", gatewayReady: true })
    },
    reconnect: { schedule() {} } as never,
  })
  const changes = new ChangeRestarts(core, restarts)
  return { core, seen, restarts, changes }
}
