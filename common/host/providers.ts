export interface ProvidersActions {
  list(): unknown
  get(payload: { providerId: string }): unknown
  getDefault(): unknown
  hasApiKey(payload: { providerId: string }): unknown
  getApiKey(payload: { providerId: string }): unknown
  validateKey(payload: unknown): unknown
  save(payload: unknown): unknown
  delete(payload: { providerId: string }): unknown
  setApiKey(payload: { providerId: string; apiKey: string }): unknown
  updateWithKey(payload: unknown): unknown
  deleteApiKey(payload: { providerId: string }): unknown
  setDefault(payload: { providerId: string }): unknown
  clearAuthLockouts(payload: { providerId: string }): unknown
  accounts(): unknown
  vendors(): unknown
  accountKeyInfo(): unknown
  getDefaultAccount(): unknown
  getAccount(payload: { accountId: string }): unknown
  getAccountApiKey(payload: { accountId: string }): unknown
  hasAccountApiKey(payload: { accountId: string }): unknown
  createAccount(payload: unknown): unknown
  updateAccount(payload: { accountId: string; updates: unknown; apiKey?: string }): unknown
  deleteAccount(payload: { accountId: string }): unknown
  deleteAccountApiKey(payload: { accountId: string }): unknown
  setDefaultAccount(payload: { accountId: string }): unknown
  requestOAuth(payload: unknown): unknown
  cancelOAuth(): unknown
  submitOAuth(payload: unknown): unknown
}
