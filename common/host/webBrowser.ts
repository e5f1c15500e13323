type Outcome = { success: true } | { success: false; error: string }

export interface WebBrowserActions {
  /** Loads a local HTML page in the guest, the frame for untrusted pages. */
  navigate(payload: { url: string }): Outcome
  openExternal(payload: { url: string }): Outcome
}
