import { onConfigChange } from "../../config/config.ts"
import { requireResponsiveDrive } from "../../core/files/network-drives.ts"
import { log } from "../../core/log.ts"
import { clockTime } from "../cron/clock.ts"
import { runAtTimes } from "../cron/run-at-times.ts"
import { promoteNotes } from "./deep-phase.ts"
import { areDreamsEnabled, dreamer } from "./dreamer.ts"
import { updateSignals } from "./light-phase.ts"
import { type Phase, phases, phaseTimes } from "./phases.ts"
import { writeDiary } from "./rem-phase.ts"
import { allDoneNow, archiveIfCorrupt, editSignals, type Signals } from "./signals.ts"

const work: Record<Phase, (agentId: string, workspace: string, stop: AbortSignal) => Promise<void>> = {
  light: (_agentId, workspace) => updateSignals(workspace),
  rem: writeDiary,
  deep: (_agentId, workspace) => promoteNotes(workspace),
}

const errors = new Map<Phase, string>()

/** Returns the error of a phase that failed the last time, if there is one. */
export const dreamError = () => errors.values().next().value

/** Runs the dreams while the settings enable them, until the returned function is called. */
export function startDreams(): () => void {
  let stopDreams = areDreamsEnabled() ? tryToSchedule(() => {}) : undefined
  const unsubscribe = onConfigChange(() => {
    if (areDreamsEnabled() === Boolean(stopDreams)) return
    stopDreams?.()
    // The nights before the dreams were enabled don't count as missed.
    stopDreams = stopDreams
      ? undefined
      : tryToSchedule(signals => Object.assign(signals.doneAt, allDoneNow()))
  })
  return () => {
    unsubscribe()
    stopDreams?.()
  }
}

/** Like `scheduleDreams`, but returns undefined on a failure. The next change of the settings then retries. */
function tryToSchedule(prepare: (signals: Signals) => void) {
  try {
    return scheduleDreams(prepare)
  } catch (error) {
    log.error(`The dreams could not be started: ${(error as Error).message}`)
    return undefined
  }
}

/**
 * Schedules the phases until the returned function is called. `prepare` can change the stored signals first. A missed
 * phase runs at the next start, since most computers are off at night.
 */
function scheduleDreams(prepare: (signals: Signals) => void): () => void {
  const { workspace } = dreamer()
  archiveIfCorrupt(workspace)
  const { doneAt } = editSignals(workspace, prepare)
  const stop = new AbortController()
  const stopPhases = phases.map(phase =>
    runAtTimes(phaseTimes[phase], () => dream(phase, stop.signal), doneAt[phase]),
  )
  return () => {
    for (const stopPhase of stopPhases) stopPhase()
    stop.abort()
    errors.clear()
  }
}

async function dream(phase: Phase, stop: AbortSignal) {
  const { agentId, workspace } = dreamer()
  try {
    await requireResponsiveDrive(workspace)
    archiveIfCorrupt(workspace)
    await work[phase](agentId, workspace, stop)
    editSignals(workspace, ({ doneAt }) => {
      doneAt[phase] = clockTime()
    })
    errors.delete(phase)
  } catch (error) {
    if (stop.aborted) return
    errors.set(phase, (error as Error).message)
    throw error
  }
}
