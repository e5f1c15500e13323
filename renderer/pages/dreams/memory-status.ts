import { isPlainObject } from "../../../common/plain-object.ts"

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

/**
 * Returns the status from a response of the gateway, or null if there is none. Some versions of the gateway wrap the
 * status in another object.
 */
export function readMemoryStatus(response: unknown): MemoryStatus | null {
  if (!isPlainObject(response)) return null
  return isPlainObject(response.dreaming) ? response.dreaming : response
}
