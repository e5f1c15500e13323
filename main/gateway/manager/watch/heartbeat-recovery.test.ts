/*
 * Tests what follows a heartbeat timeout and a failed reconnection, with a gateway that leaves
 * calls pending until the test rejects them. Epoch, status and supervision are real, while the
 * connection and the timers are stubs. This lets a test change the situation in the middle of a
 * recovery, and only then let the calls fail.
 */
import { expect, it, vi } from "vitest"
import { GatewaySupervision } from "../../supervision/supervision.ts"
import type { GatewayCore } from "../core.ts"
import { GatewayLifecycleController } from "../lifecycle-epoch.ts"
import { ResponseRecorder } from "../response-recorder.ts"
import type { Restarts } from "../restart/restarts.ts"
import type { Readiness } from "../start/readiness.ts"
import { GatewayStatusHolder } from "../status-holder.ts"
import { gatewayTimings } from "../timings.ts"
import type { HeartbeatOptions } from "./heartbeat.ts"
import { HeartbeatRecovery } from "./heartbeat-recovery.ts"
import { reconnectWithoutRestart } from "./transport-reconnect.ts"

// The gateway doesn't respond to new connections.
vi.mock("../../protocol/probe-challenge.ts", () => ({ probeGatewayChallenge: async () => false }))

/**
 * With no grace left, a timeout goes on to the probe at once.
 */
const readiness = { getRemainingGrace: () => 0, reset() {} } as unknown as Readiness

/** A running gateway that responds to nothing: each call stays pending until `rejectCalls` rejects it. */
function silentGateway() {
  const response = Promise.withResolvers<never>()
  const connection = {
    generation: 1,
    isOpen: true,
    request: () => response.promise,
    // The generation rises before the first await, because the reconnection reads it right after
    // calling connect.
    async connect() {
      connection.generation += 1
      await response.promise
    },
    drop() {},
    failPending() {},
  }
  let timeOut = () => {}
  const core = {
    autoRecovery: true,
    timings: gatewayTimings,
    epoch: new GatewayLifecycleController(),
    diagnostics: new ResponseRecorder(),
    status: new GatewayStatusHolder(1, { emitStatus() {}, onTransition() {} }),
    child: { pid: 5 },
    connection,
    heartbeat: {
      // Keeps the callback instead of setting a timer, so that the test itself decides when the
      // four misses have happened.
      start: ({ onTimeout }: HeartbeatOptions) => {
        timeOut = () => onTimeout(4)
      },
      rearm() {},
      stop() {},
    },
    healthCheck: { start() {}, stop() {} },
    supervision: new GatewaySupervision({} as never, gatewayTimings),
  } as unknown as GatewayCore
  // In any other state the recovery would be skipped.
  core.status.set({ state: "running" })
  const restart = vi.fn(async () => {})
  new HeartbeatRecovery(core, readiness, { restart } as unknown as Restarts).startHeartbeat()
  const rejectCalls = async () => {
    response.reject(new Error("no answer"))
    // An immediate runs after the queued promise callbacks, so the recovery has reacted to the
    // rejection before the test checks it.
    await new Promise(setImmediate)
  }
  return { core, connection, restart, timeOut, rejectCalls }
}

it("an unresponsive gateway is restarted, unless the user stops it meanwhile", async () => {
  const hung = silentGateway()
  hung.timeOut()
  await hung.rejectCalls()
  expect(hung.restart).toHaveBeenCalledWith("heartbeat_unresponsive")

  const stopped = silentGateway()
  stopped.timeOut()
  // The probe is still pending here, so the recovery finds another epoch than the one it noted and
  // gives up.
  stopped.core.epoch.bump("stop")
  await stopped.rejectCalls()
  expect(stopped.restart).not.toHaveBeenCalled()
})

it("a failed reconnection doesn't affect a newer connection", async () => {
  const { core, connection, rejectCalls } = silentGateway()
  const reconnected = reconnectWithoutRestart(core, readiness)
  // The reconnection noted generation 2 and this makes it 3, so its failure must not set the
  // status to stopped.
  connection.generation += 1
  core.status.set({ state: "running" })
  await rejectCalls()
  expect(await reconnected).toBe(false)
  expect(core.status.current.state).toBe("running")
})
