import type { Parts } from "../../feature.ts"

export interface ShutdownTask {
  /** Used in log lines. */
  name: string
  stop(): void | Promise<void>
  forceStop?(): void | Promise<void>
}

/** Returns what has to stop before the application can end, all at the same time. */
export const shutdownTasks = (parts: Parts): ShutdownTask[] =>
  parts.features.map(feature => ({
    name: feature.name,
    stop: () => feature.stop?.(parts),
    forceStop: () => feature.forceStop?.(parts),
  }))
