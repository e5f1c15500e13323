import { currentConfig } from "../config/config.ts"
import { log } from "../core/log.ts"
import { readEntry } from "../sessions/index-file.ts"
import { type ActiveRun, activeRuns, isWaiting, stopRun } from "./active-run.ts"

const warnedAt = new WeakMap<ActiveRun, number>()

/** Ends runs that are stalled or whose chat was deleted. To be called every few seconds. */
export function endStuckRuns() {
  const now = Date.now()
  const { stuckSessionWarnMs = 0, stuckSessionAbortMs = 0 } = currentConfig().diagnostics ?? {}
  for (const run of activeRuns()) {
    if (isDeleted(run)) {
      stopRun(run, "chat deleted")
      continue
    }
    const idleMs = now - run.lastEventAt
    if (stuckSessionWarnMs && idleMs > stuckSessionWarnMs && warnedAt.get(run) !== run.lastEventAt) {
      warnedAt.set(run, run.lastEventAt)
      log.info(`warning: run ${run.runId} has emitted no event for ${Math.round(idleMs / 1000)} s`)
    }
    if (stuckSessionAbortMs && idleMs > stuckSessionAbortMs && !isWaiting(run))
      stopRun(run, new Error("The run made no progress and was ended"))
  }
}

/** The application deletes a chat by removing it from the index. */
function isDeleted(run: ActiveRun): boolean {
  try {
    return !readEntry(run.sessionKey)
  } catch {
    return false
  }
}
