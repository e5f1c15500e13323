import { clockTime } from "../cron/clock.ts"
import { nextTime } from "../cron/schedule.ts"
import { areDreamsEnabled, dreamer } from "./dreamer.ts"
import { dreamError } from "./dreams.ts"
import { dayAt, today } from "./memory-paths.ts"
import { phases, phaseTimes } from "./phases.ts"
import { readSignals, type Signal, weightOf } from "./signals.ts"

/**
 * Returns what the application shows about the dreams. It has space for a few signals, but after years there are
 * thousands.
 */
export function memoryStatus(maxEntries = 100) {
  const { signals, storeError } = knownSignals()
  const shortTerm = signals.filter(({ promotedAt }) => !promotedAt)
  const promoted = signals.filter(({ promotedAt }) => promotedAt)
  const grounded = shortTerm.filter(({ isGrounded }) => isGrounded).length
  return {
    enabled: areDreamsEnabled(),
    shortTermCount: shortTerm.length,
    groundedSignalCount: grounded,
    totalSignalCount: signals.reduce((sum, signal) => sum + weightOf(signal), grounded),
    promotedToday: promoted.filter(({ promotedAt }) => dayAt(promotedAt!) === today()).length,
    shortTermEntries: shortTerm.sort(byWeight).slice(0, maxEntries).map(toEntry),
    promotedEntries: promoted.sort(byPromotion).slice(0, maxEntries).map(toEntry),
    phases: Object.fromEntries(phases.map(phase => [phase, phaseStatus(phaseTimes[phase])])),
    storageMode: "separate",
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    ...(storeError && { storeError }),
    ...(dreamError() && { phaseSignalError: dreamError() }),
  }
}

function knownSignals(): { signals: Signal[]; storeError?: string } {
  try {
    return readSignals(dreamer().workspace)
  } catch (error) {
    return { signals: [], storeError: (error as Error).message }
  }
}

const phaseStatus = (cron: string) =>
  areDreamsEnabled()
    ? { enabled: true, cron, nextRunAtMs: nextTime({ kind: "cron", expr: cron }, clockTime()) }
    : { enabled: false }

const byWeight = (one: Signal, other: Signal) =>
  weightOf(other) - weightOf(one) || other.day.localeCompare(one.day) || other.number - one.number

const byPromotion = (one: Signal, other: Signal) => other.promotedAt! - one.promotedAt!

const toEntry = (signal: Signal) => ({
  key: signal.key,
  path: signal.path,
  startLine: signal.number,
  snippet: signal.text.slice(0, 300),
  totalSignalCount: weightOf(signal),
  /** The number of phases that have processed it. */
  phaseHitCount: 1 + Number(Boolean(signal.isDreamt)) + Number(Boolean(signal.promotedAt)),
  ...(signal.promotedAt && { promotedAtMs: signal.promotedAt }),
})
