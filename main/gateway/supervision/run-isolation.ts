import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { EndedRuns } from "./ended-runs.ts"
import { isRunEnd } from "./run-phase.ts"
import { applyEvent, canStall, createSupervisedRun, type SupervisedRun } from "./supervised-run.ts"

export type LocalEndReason =
  "gateway_interrupted" | "abort_terminal_timeout" | "abort_unacknowledged" | "run_recovery_failed"

export interface LocalEnd {
  runId: string
  sessionKey: string
  reason: LocalEndReason
  partialOutput?: string
}

export interface IsolationActions {
  recoverRun(sessionKey: string, runId: string): Promise<unknown>
  abortRun(sessionKey: string, runId: string): Promise<unknown>
  /** Resolves with true if a new socket to the same gateway is open. */
  reconnectGateway(): Promise<boolean>
  onReconnectFailed(runId: string): void
  /** Called for an end that nobody else will report. */
  onEnd(end: LocalEnd): void
}

export interface IsolationTimings {
  /** Milliseconds without progress after which the gateway is asked to recover the run. */
  runStall: number
  /** Milliseconds after which a recovered run is aborted if it still makes no progress. */
  runRecoveryGrace: number
  /** Milliseconds after which an aborted run counts as ended, even if its end isn't reported. */
  runTerminalGrace: number
}

type WatchedRun = SupervisedRun & { sessionKey: string }

const isInSession = (run: SupervisedRun): run is WatchedRun => run.sessionKey !== undefined

/** Notices stalled runs, has the gateway recover them, and ends those that can't be recovered. */
export class RunIsolationSupervisor {
  readonly #actions: IsolationActions
  readonly #timings: IsolationTimings
  readonly #runs = new Map<string, SupervisedRun>()
  readonly #ended = new EndedRuns()

  constructor(actions: IsolationActions, timings: IsolationTimings) {
    this.#actions = actions
    this.#timings = timings
  }

  record(event: RuntimeEvent, now: number) {
    const { runId } = event
    if (isRunEnd(event)) return this.#forget(runId)
    if (this.#ended.has(runId)) return
    const run = this.#runs.get(runId) ?? createSupervisedRun(runId, now)
    this.#runs.set(runId, run)
    applyEvent(run, event, now)
  }

  /** Sweeps may overlap, since each waits for the gateway. A run that another sweep is handling is left alone. */
  async sweep(now: number) {
    for (const run of this.#watched()) {
      const since = run.abortAcknowledgedAt
      if (since !== undefined && now - since >= this.#timings.runTerminalGrace) {
        this.#end(run, "abort_terminal_timeout")
      }
    }
    const checks = this.#watched().map(run => this.#check(run, now))
    const failed = (await Promise.allSettled(checks)).find(check => check.status === "rejected")
    if (failed) throw failed.reason
  }

  interruptAll() {
    for (const { runId, sessionKey } of this.#watched()) {
      this.#forget(runId)
      this.#actions.onEnd({ runId, sessionKey, reason: "gateway_interrupted" })
    }
  }

  /** Forgets the watched runs, but not which runs have ended. */
  clear() {
    this.#runs.clear()
  }

  #watched(): WatchedRun[] {
    return [...this.#runs.values()].filter(isInSession)
  }

  async #check(run: WatchedRun, now: number) {
    if (run.abortState === "acknowledged" || !canStall(run)) return
    const { runStall, runRecoveryGrace } = this.#timings
    const idleMs = now - Math.max(run.lastMeaningfulProgressAt, run.recoveryStartedAt ?? 0)
    if (run.recoveryState === "idle" && idleMs >= runStall) return this.#recover(run, now)
    const isLost = run.recoveryState === "acknowledged" && idleMs >= runRecoveryGrace
    if (isLost && run.abortState === "idle") return this.#abort(run, now)
  }

  async #recover(run: WatchedRun, now: number) {
    run.recoveryState = "attempting"
    try {
      await this.#actions.recoverRun(run.sessionKey, run.runId)
    } catch (error) {
      if (!this.#isWatched(run)) throw error
      run.recoveryState = "idle"
      run.recoveryFailures += 1
      return this.#recoverByNewConnection(run, error)
    }
    run.recoveryState = "acknowledged"
    run.recoveryFailures = 0
    run.recoveryStartedAt = now
  }

  async #recoverByNewConnection(run: WatchedRun, error: unknown) {
    const { reconnectGateway, abortRun, onReconnectFailed } = this.#actions
    if (await reconnectGateway().catch(() => false)) {
      await abortRun(run.sessionKey, run.runId).catch(() => {})
      return this.#end(run, "run_recovery_failed")
    }
    onReconnectFailed(run.runId)
    if (run.recoveryFailures < 2) throw error
    this.#end(run, "run_recovery_failed")
  }

  async #abort(run: WatchedRun, now: number) {
    run.abortState = "attempting"
    try {
      await this.#actions.abortRun(run.sessionKey, run.runId)
    } catch {
      if (this.#isWatched(run)) this.#end(run, "abort_unacknowledged")
      return
    }
    run.abortState = "acknowledged"
    run.abortAcknowledgedAt = now
  }

  /** False once the run has ended, whoever reported that. */
  #isWatched(run: SupervisedRun) {
    return this.#runs.get(run.runId) === run
  }

  #end({ runId, sessionKey, assistantText }: WatchedRun, reason: LocalEndReason) {
    this.#forget(runId)
    this.#actions.onEnd({ runId, sessionKey, reason, ...(assistantText && { partialOutput: assistantText }) })
  }

  #forget(runId: string) {
    this.#runs.delete(runId)
    this.#ended.add(runId)
  }
}
