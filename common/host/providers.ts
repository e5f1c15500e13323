import type {
  ProviderAccount,
  ProviderApiProtocol,
  ProviderConfig,
  ProviderKeyInfo,
  ProviderVendor,
} from "../provider-account.ts"

interface Failure {
  success: false
  error: string
}
type Done = { success: true } | Failure

export type AccountSaved = { success: true; noChange?: true; account: ProviderAccount } | Failure

export interface ValidateKeyRequest {
  accountId?: string
  vendorId?: string
  providerId?: string
  apiKey: string
  options?: { baseUrl?: string; apiProtocol?: ProviderApiProtocol }
}

export interface KeyCheck {
  valid: boolean
  /** The provider's message, or why there was no response. */
  error?: string
  /** Whether the provider rejected the key. Other errors say nothing about the key. */
  authFailure?: boolean
  /**
   * Set if something other than the provider's API responded, so the key remains unchecked. "blocked": a firewall's web
   * page in place of a known vendor. "webPage": a web page at any other URL. "noService": no API at that URL.
   */
  obstacle?: "blocked" | "webPage" | "noService"
}

export interface OAuthRequest {
  provider: string
  region?: "global" | "cn"
  accountId?: string
  label?: string
}

/** Actions for accounts with model providers. None returns a stored key without masking it. */
export interface ProvidersActions {
  accounts(): ProviderAccount[]
  vendors(): ProviderVendor[]
  accountKeyInfo(): (ProviderKeyInfo & { accountId: string })[]
  getDefaultAccount(): { accountId: string | null }
  getAccount(payload: { accountId: string }): ProviderAccount | null
  getAccountApiKey(payload: { accountId: string }): string | null
  hasAccountApiKey(payload: { accountId: string }): boolean
  createAccount(payload: { account: ProviderAccount; apiKey?: string }): AccountSaved
  /** An empty `apiKey` deletes the stored key. */
  updateAccount(payload: {
    accountId: string
    updates: Partial<ProviderAccount>
    apiKey?: string
  }): AccountSaved
  deleteAccount(payload: { accountId: string; apiKeyOnly?: boolean }): Done
  deleteAccountApiKey(payload: { accountId: string }): Done
  setDefaultAccount(payload: { accountId: string }): { success: true; noChange?: true } | Failure
  validateKey(payload: ValidateKeyRequest): KeyCheck
  clearAuthLockouts(payload: {
    providerId: string
  }): { success: true; cleared?: unknown; agents?: unknown } | Failure

  /** Starts a sign-in. Its result arrives as an event. */
  requestOAuth(payload: OAuthRequest): Done
  cancelOAuth(): Done
  /** Submits the code or URL that the user has pasted. */
  submitOAuth(payload: { code: string }): Done

  /** From here on, the same actions for the accounts' legacy form, `ProviderConfig`. */
  list(): (ProviderConfig & ProviderKeyInfo)[]
  get(payload: { providerId: string }): ProviderConfig | null
  getDefault(): string | null | undefined
  hasApiKey(payload: { providerId: string }): boolean
  getApiKey(payload: { providerId: string }): string | null
  save(payload: { config: ProviderConfig; apiKey?: string }): Done
  delete(payload: { providerId: string }): Done
  setApiKey(payload: { providerId: string; apiKey: string }): Done
  updateWithKey(payload: { providerId: string; updates: Partial<ProviderConfig>; apiKey?: string }): Done
  deleteApiKey(payload: { providerId: string }): Done
  setDefault(payload: { providerId: string }): Done
}
