type Outcome = { success: true } | { success: false; error: string }

export interface WebBrowserActions {
  /** Loads a local HTML file in the guest, the shell's web view for untrusted files. */
  navigate(payload: { url: string }): Outcome
  openExternal(payload: { url: string }): Outcome
}
