import type { Parts } from "../../feature.ts"

export interface StartupStep {
  name: string
  /** Whether the step also runs in test mode. False if it reaches beyond the application's own folder. */
  inTestMode: boolean
  /** Whether the next step waits for the end of this one. */
  awaited: boolean
  run(parts: Parts): void | Promise<void>
}
