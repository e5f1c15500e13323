export interface ApiKeyActions {
  publicAuth(payload: unknown): unknown
  status(): unknown
  validate(payload: unknown): unknown
  acceptLogin(payload: unknown): unknown
  value(payload?: unknown): unknown
  proxy(payload: unknown): unknown
  refreshCatalog(payload?: unknown): unknown
  clear(): unknown
}
