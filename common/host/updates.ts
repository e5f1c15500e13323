export interface UpdatesActions {
  status(): unknown
  version(): unknown
  check(): unknown
  download(): unknown
  install(): unknown
  setChannel(payload: { channel: string }): unknown
  setAutoDownload(payload: { enable: boolean }): unknown
  cancelAutoInstall(): unknown
}
