export interface WebBrowserActions {
  navigate(payload: { url: string }): unknown
  openExternal(payload: { url: string }): unknown
}
