import { logMetric } from "../../../core/log-metric.ts"
import { logger } from "../../../core/logger.ts"
import { findExistingGateway } from "../../process/existing-gateway.ts"
import { killPortConflicts } from "../../process/port-conflicts.ts"
import { waitForPortFree } from "../../process/port-free.ts"
import { listPortListeners } from "../../process/port-listeners.ts"
import { OtherUsersPortError } from "../../process/port-listeners-linux.ts"
import { probeGatewayChallenge } from "../../protocol/probe-challenge.ts"
import { waitForGatewayReady } from "../../protocol/wait-for-ready.ts"
import type { GatewayCore } from "../core.ts"
import { gatewayPort, portAfter } from "../gateway-port.ts"
import type { Restarts } from "../restart/restarts.ts"
import { endConnectionWatch } from "../watch/end-watch.ts"
import type { StartSteps } from "./start-attempts.ts"

/** Ends a running but unresponsive process, so that a new one can take its place. */
async function recoverStaleOwnedProcess(core: GatewayCore) {
  const { child, connection, status } = core
  if (!child.pid) return
  logger.warn(`Terminating stale owned Gateway process (pid=${child.pid}) before respawn`)
  connection.drop()
  endConnectionWatch(core)
  connection.failPending("Stale Gateway process terminated")
  await child.stop()
  status.set({ pid: undefined, gatewayReady: false })
  logger.info("Stale owned Gateway process terminated; continuing with managed respawn")
}

interface StepParts {
  restarts: Restarts
  beforeManagedProcessSpawn(): Promise<void>
}

/**
 * Whether a program that isn't a gateway listens on a port other than the usual one. `findExistingGateway` would end
 * it, but only the usual port is reserved for gateways.
 */
const isUsersProgramOn = async (port: number) =>
  port !== gatewayPort &&
  (await listPortListeners(port)).length > 0 &&
  !(await probeGatewayChallenge(port, 5000))

export function buildStartSteps(core: GatewayCore, parts: StepParts, assertWanted: () => void): StartSteps {
  const { child, connection, status, timings, platform } = core
  let { port } = status.current
  const startedAt = Date.now()
  let spawnedAt = startedAt
  let readyAt = startedAt

  return {
    get port() {
      return port
    },
    platform,
    timings,
    stderr: child.stderr,
    hasOwnedProcess: () => child.pid !== undefined,
    async findExistingGateway() {
      for (;;) {
        try {
          if (child.pid || !(await isUsersProgramOn(port)))
            return await findExistingGateway({ port, ownedPid: child.pid })
        } catch (error) {
          if (!(error instanceof OtherUsersPortError)) throw error
        }
        port = portAfter(port)
        status.set({ port })
      }
    },
    connect: onPort => connection.connect(onPort, core.deviceIdentity),
    onConnectedToExistingGateway() {
      if (child.pid) parts.restarts.recordCompleted()
      else status.set({ pid: undefined })
      core.healthCheck.start()
    },
    onConnectedToManagedGateway() {
      core.healthCheck.start()
      const now = Date.now()
      logMetric("gateway.startup", {
        configSyncMs: spawnedAt - startedAt,
        spawnToReadyMs: readyAt - spawnedAt,
        readyToConnectMs: now - readyAt,
        totalMs: now - startedAt,
      })
    },
    waitForPortFree: () => waitForPortFree(port),
    killPortConflicts: () => killPortConflicts(port, child.pid),
    beforeManagedProcessSpawn: parts.beforeManagedProcessSpawn,
    async startProcess() {
      await child.start(port, assertWanted)
      spawnedAt = Date.now()
    },
    async waitForReady(signal, retries) {
      await waitForGatewayReady({
        port,
        getProcessExitCode: () => child.exitCode,
        hasProcessExited: () => child.hasExited,
        retries,
        intervalMs: timings.readyPollInterval,
        firstOutput: child.nextOutput(),
        signal,
      })
      readyAt = Date.now()
    },
    recoverOwnedProcess: () => recoverStaleOwnedProcess(core),
    runDoctorRepair: async () => (await import("../../doctor/doctor-repair.ts")).runDoctorRepair(),
    onDoctorRepairSuccess: () => status.set({ state: "starting", error: undefined, reconnectAttempts: 0 }),
  }
}
