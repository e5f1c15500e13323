export interface UvActions {
  installAll(): unknown
  resetPython(): unknown
}
