import type { Parts } from "../../feature.ts"

export interface StartupStep {
  name: string
  /** False for what reaches beyond the application's own folder. */
  inTestMode: boolean
  /** Whether the next step waits for the end of this one. */
  awaited: boolean
  run(parts: Parts): void | Promise<void>
}
