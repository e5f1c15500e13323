import type { Parts } from "../../feature.ts"

export interface StartupStep {
  name: string
  /** Whether the step also runs in the test mode of `LaunchSwitches`. */
  inTestMode: boolean
  /** Whether the next step waits for the end of this one. */
  awaited: boolean
  run(parts: Parts): void | Promise<void>
}
