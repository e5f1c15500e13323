type Outcome = { success: true } | { success: false; error: string }

export interface WebBrowserActions {
  /** Shows a local HTML page in the guest. */
  navigate(payload: { url: string }): Outcome
  openExternal(payload: { url: string }): Outcome
}
