import type { UpdateStatus } from "../update-status.ts"

type Outcome = { success: true } | { success: false; error: string }

export interface UpdatesActions {
  status(): UpdateStatus
  /** The page's first request: it confirms a version that was just installed. */
  version(): string
  check(): { status: UpdateStatus } & Outcome
  download(): Outcome
  install(): { success: true } | { success: false; error: string; status: UpdateStatus }
  /** The version decides on the channel, whatever is chosen here. */
  setChannel(payload: { channel: string }): { success: true }
  /** Downloads begin only with `download`, whatever is chosen here. */
  setAutoDownload(payload: { enable: boolean }): { success: true }
  cancelAutoInstall(): { success: true }
}
