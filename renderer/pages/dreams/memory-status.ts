/** The state of the default agent's memory, as the gateway reports it. Any field can be missing. */
export interface MemoryStatus {
  enabled?: boolean
  shortTermCount?: number
  groundedSignalCount?: number
  totalSignalCount?: number
  promotedToday?: number
  shortTermEntries?: MemorySignal[]
  promotedEntries?: MemorySignal[]
  phases?: Partial<Record<"light" | "rem" | "deep", DreamPhase>>
  storageMode?: string
  timezone?: string
  storeError?: string
  phaseSignalError?: string
}

export interface MemorySignal {
  key?: string
  path?: string
  startLine?: number
  snippet?: string
  totalSignalCount?: number
  phaseHitCount?: number
}

interface DreamPhase {
  enabled?: boolean
  cron?: string
  nextRunAtMs?: number
}

/** Some versions of the gateway put the status into an object of its own. */
export function readMemoryStatus(answer: unknown): MemoryStatus | null {
  if (!isObject(answer)) return null
  return isObject(answer.dreaming) ? answer.dreaming : answer
}

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)
