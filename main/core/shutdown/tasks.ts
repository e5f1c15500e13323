import type { Parts } from "../../feature.ts"

export interface ShutdownTask {
  /** As the log calls it. */
  name: string
  stop(): void | Promise<void>
  forceStop?(): void | Promise<void>
}

/** Everything that must be ended before the application may be, all at the same time. */
export const shutdownTasks = (parts: Parts): ShutdownTask[] =>
  parts.features.map(feature => ({
    name: feature.name,
    stop: () => feature.stop?.(parts),
    forceStop: () => feature.forceStop?.(parts),
  }))
