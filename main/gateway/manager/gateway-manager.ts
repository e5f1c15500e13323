import { EventEmitter } from "node:events"
import type { GatewayHealthSummary } from "../../../common/gateway-health.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { logger } from "../../core/logger.ts"
import { emitRuntimeEvent } from "../protocol/dispatch-event.ts"
import type { GatewayManagerEvents } from "../protocol/manager-events.ts"
import { receiveFrame } from "../protocol/receive-frame.ts"
import { GatewaySupervision } from "../supervision/supervision.ts"
import { callGateway } from "./call-gateway.ts"
import { GatewayConnection } from "./connection.ts"
import type { GatewayCore } from "./core.ts"
import { gatewayPort } from "./gateway-port.ts"
import { GatewayLifecycleController } from "./lifecycle-epoch.ts"
import { OwnedChild } from "./owned-child.ts"
import { ResponseRecorder } from "./response-recorder.ts"
import { ChangeRestarts, isForChange } from "./restart/change-restarts.ts"
import { Reloads } from "./restart/reloads.ts"
import { Restarts } from "./restart/restarts.ts"
import { Readiness } from "./start/readiness.ts"
import { StartFlow } from "./start/start-flow.ts"
import { buildStartSteps } from "./start/start-steps.ts"
import { GatewayStatusHolder } from "./status-holder.ts"
import { Stopping } from "./stopping.ts"
import { type GatewayTimings, gatewayTimings } from "./timings.ts"
import { endConnectionWatch } from "./watch/end-watch.ts"
import { checkHealth, reportLostSocket, takeSnapshot } from "./watch/health.ts"
import { HealthCheck } from "./watch/health-check.ts"
import { Heartbeat } from "./watch/heartbeat.ts"
import { HeartbeatRecovery } from "./watch/heartbeat-recovery.ts"
import { Reconnect } from "./watch/reconnect.ts"
import type { ReconnectLimits } from "./watch/reconnect-decision.ts"
import { reconnectWithoutRestart } from "./watch/transport-reconnect.ts"

export interface GatewayManagerOptions {
  timings?: Partial<GatewayTimings>
  reconnectConfig?: Partial<ReconnectLimits>
  platform?: NodeJS.Platform
  /** Runs before any of the gateway's files is changed. If it fails, so does the launch. */
  beforeLaunch?: () => Promise<void>
  /** Awaited before every start of a gateway process. */
  beforeManagedProcessSpawn?(): Promise<void>
  /** Started with every start of the gateway, and not awaited. */
  backgroundTasks?: (() => Promise<void>)[]
  /** Called whenever the gateway reports that it is ready, or a probe finds that it is. */
  onGatewayReady?(): Promise<void>
}

/**
 * Starts the gateway, keeps it running and communicates with it. There is one manager for the whole life of the
 * application.
 *
 * It assembles the parts, which share a `GatewayCore`: `start/` starts the gateway, `watch/` notices if it hangs or is
 * lost, and recovers it, `restart/` makes it apply changes.
 */
export class GatewayManager extends EventEmitter<GatewayManagerEvents> {
  readonly #core: GatewayCore
  readonly #readiness: Readiness
  readonly #reconnect: Reconnect
  readonly #restarts: Restarts
  readonly #changes: ChangeRestarts
  readonly #reloads: Reloads
  readonly #heartbeat: HeartbeatRecovery
  readonly #stopping: Stopping
  readonly #startFlow: StartFlow

  constructor(options: GatewayManagerOptions = {}) {
    super()
    const platform = options.platform ?? process.platform
    const timings = { ...gatewayTimings, ...options.timings }
    const core: GatewayCore = {
      events: this,
      timings,
      platform,
      status: new GatewayStatusHolder(gatewayPort, {
        emitStatus: status => this.emit("status", status),
        onTransition: (from, to) =>
          this.#restarts.flushDeferred(`status:${from}->${to}`, "deferred_status_transition"),
      }),
      child: new OwnedChild({
        beforeLaunch: options.beforeLaunch,
        isWanted: () => core.autoRecovery,
        onSpawn: pid => core.status.set({ pid }),
        onExit: code => this.#childExited(code),
      }),
      connection: new GatewayConnection(platform, {
        onOpen: port => this.#connected(port),
        onPong: () => this.#alive("pong"),
        onFrame: frame => {
          this.#alive("message")
          receiveFrame(this, core.connection.pending, frame)
        },
        onClose: code => this.#disconnected(code),
      }),
      epoch: new GatewayLifecycleController(),
      heartbeat: new Heartbeat(),
      healthCheck: new HealthCheck(() => reportLostSocket(core), timings.healthCheckInterval),
      diagnostics: new ResponseRecorder(),
      supervision: new GatewaySupervision(
        {
          rpc: (...call) => this.rpc(...call),
          reconnect: () => this.reconnectGatewayWithoutRestart(),
          scheduleRestart: reason => this.#restarts.scheduleRequired(reason),
          emitEvent: event => emitRuntimeEvent(this, event),
        },
        timings,
      ),
      autoRecovery: true,
    }
    this.#core = core

    const { beforeManagedProcessSpawn = async () => {}, backgroundTasks = [], onGatewayReady } = options
    this.#readiness = new Readiness(core, () => {
      onGatewayReady?.().catch(error => logger.warn("The follow-up of a ready Gateway failed:", error))
    })
    const limits = { maxAttempts: 10, baseDelay: 1000, maxDelay: 30_000, ...options.reconnectConfig }
    this.#reconnect = new Reconnect(core, limits, () => this.#startFlow.start({ isAutoReconnect: true }))
    this.#stopping = new Stopping(core, () => this.#cancelTimers())
    this.#restarts = new Restarts(core, {
      isStarting: () => this.#startFlow.isRunning,
      stop: () => this.stop(),
      start: () => this.start(),
      reconnect: this.#reconnect,
    })
    this.#changes = new ChangeRestarts(core, this.#restarts)
    this.#reloads = new Reloads(core, this.#restarts, this.#changes)
    this.#heartbeat = new HeartbeatRecovery(core, this.#readiness, this.#restarts)
    this.#startFlow = new StartFlow(core, {
      readiness: this.#readiness,
      reconnect: this.#reconnect,
      restarts: this.#restarts,
      reloads: this.#reloads,
      stopping: this.#stopping,
      backgroundTasks,
      buildSteps: assertWanted =>
        buildStartSteps(core, { restarts: this.#restarts, beforeManagedProcessSpawn }, assertWanted),
    })

    // An "error" event without a listener would end the application.
    this.on("error", () => {})
    this.on("gateway:ready", () => this.#readiness.eventReceived())
    this.on("gateway:health", payload => core.supervision.recordCapability("brantlixHealth", { payload }))
    this.on("gateway:presence", payload => core.supervision.recordCapability("presence", { payload }))
    this.on("chat:runtime-event", event => {
      core.supervision.recordEvent(event)
      this.#acknowledge(event)
    })
  }

  getStatus() {
    return { ...this.#core.status.current }
  }

  getDiagnostics() {
    return this.#core.diagnostics.get()
  }

  getCapabilitySnapshot(summary?: GatewayHealthSummary) {
    return takeSnapshot(this.#core, summary)
  }

  isConnected() {
    return this.#core.status.current.state === "running" && this.#core.connection.isOpen
  }

  start() {
    return this.#startFlow.start()
  }

  stop() {
    return this.#stopping.stop()
  }

  /** Kills the gateway before the call returns. Resolves with whether there was one. */
  async forceTerminateOwnedProcessForQuit() {
    if (!this.#core.child.kill()) return false
    this.#core.status.set({ pid: undefined })
    return true
  }

  /** Resolves without a new restart if it has to wait, if another one is in progress, or if one has just been done. */
  restart(reason?: string) {
    return isForChange(reason) ? this.#changes.restart(reason) : this.#restarts.restart(reason)
  }

  /**
   * Restarts the gateway for changes that a reload can't apply. Like every restart for a change, it waits while agents
   * work.
   */
  debouncedRestart(delayMs?: number) {
    this.#changes.debounced(delayMs)
  }

  /** Queues a restart that must happen. Several requests lead to one restart. */
  scheduleRequiredRestart(reason: string) {
    this.#changes.schedule(reason)
  }

  /** Makes the gateway apply its changed configuration. */
  reload() {
    return this.#reloads.reload()
  }

  debouncedReload(delayMs?: number) {
    this.#reloads.debounced(delayMs)
  }

  rpc(method: string, params?: unknown, timeoutMs?: number) {
    return callGateway(this.#core, method, params, timeoutMs)
  }

  checkHealth(options?: { probe?: boolean }) {
    return checkHealth(this.#core, options)
  }

  /** Opens a new socket to the same process. Resolves with false if that isn't possible. */
  reconnectGatewayWithoutRestart() {
    return reconnectWithoutRestart(this.#core, this.#readiness)
  }

  #connected(port: number) {
    this.#alive("message")
    this.#core.status.set({ state: "running", port, connectedAt: Date.now() })
    this.#heartbeat.startHeartbeat()
    this.#core.supervision.start()
    this.#readiness.scheduleFallback()
  }

  #alive(source: "message" | "pong") {
    this.#core.heartbeat.markAlive(source)
    this.#readiness.endGrace()
    this.#heartbeat.restoreRunGrace()
    this.#core.diagnostics.recordResponse()
  }

  #disconnected(code: number) {
    const { status, diagnostics, platform } = this.#core
    endConnectionWatch(this.#core)
    diagnostics.socketClosed(code)
    if (status.current.state !== "running") return
    status.set({ state: "stopped" })
    // On Windows, only the exit of the process leads to a reconnect, unless the gateway restarts in place (code 1012).
    if (platform !== "win32" || code === 1012) this.#reconnect.schedule()
  }

  #childExited(code: number | null) {
    const { heartbeat, healthCheck, status } = this.#core
    heartbeat.stop()
    healthCheck.stop()
    this.emit("exit", code)
    if (status.current.state === "running") status.set({ state: "stopped" })
    if (!this.#startFlow.isRunning) this.#reconnect.schedule()
  }

  #cancelTimers() {
    this.#reconnect.cancel()
    this.#core.heartbeat.stop()
    this.#core.healthCheck.stop()
    this.#core.supervision.interruptAll()
    this.#changes.cancel()
    this.#restarts.cancelDeferred()
    this.#reloads.cancelDebounced()
    this.#readiness.reset()
    this.#heartbeat.restoreRunGrace()
  }

  /** Confirms the end of a run to the gateway, which would otherwise repeat the event. */
  #acknowledge(event: RuntimeEvent) {
    if (event.type !== "run.completed" && event.type !== "run.blocked" && event.type !== "run.cancelled")
      return
    const { eventId, runId } = event
    this.rpc("run.terminal.ack", { eventId, runId }, 10_000).catch(error =>
      logger.warn("Failed to acknowledge terminal Run event; Gateway will replay it:", error),
    )
  }
}
