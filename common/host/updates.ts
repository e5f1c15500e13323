import type { UpdateStatus } from "../update-status.ts"

type Outcome = { success: true } | { success: false; error: string }

export interface UpdatesActions {
  status(): UpdateStatus
  /**
   * Returns the application's version. The page calls this when it starts, which also confirms that a newly installed
   * version works.
   */
  version(): string
  check(): { status: UpdateStatus } & Outcome
  download(): Outcome
  install(): { success: true } | { success: false; error: string; status: UpdateStatus }
  /** Has no effect: the application's version determines the channel. */
  setChannel(payload: { channel: string }): { success: true }
  /** Has no effect: only `download` starts a download. */
  setAutoDownload(payload: { enable: boolean }): { success: true }
  cancelAutoInstall(): { success: true }
}
