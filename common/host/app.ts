export interface AppActions {
  brantlixDoctor(payload: { mode: unknown }): unknown
}
