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
  /** The provider's own words, or what kept it from answering. */
  error?: string
  /** The provider refused the key; other errors say nothing about it. */
  authFailure?: boolean
  /** A web page came in place of an answer, or nobody is at the address: whoever answered has not seen the key. */
  obstacle?: "blocked" | "webPage" | "noService"
}

export interface OAuthRequest {
  provider: string
  region?: "global" | "cn"
  accountId?: string
  label?: string
}

/** No action answers a stored key in clear. */
export interface ProvidersActions {
  accounts(): ProviderAccount[]
  vendors(): ProviderVendor[]
  accountKeyInfo(): (ProviderKeyInfo & { accountId: string })[]
  getDefaultAccount(): { accountId: string | null }
  getAccount(payload: { accountId: string }): ProviderAccount | null
  getAccountApiKey(payload: { accountId: string }): string | null
  hasAccountApiKey(payload: { accountId: string }): boolean
  createAccount(payload: { account: ProviderAccount; apiKey?: string }): AccountSaved
  /** An empty `apiKey` deletes the stored one. */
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

  /** Answers once the sign-in has begun; its outcome comes as an event. */
  requestOAuth(payload: OAuthRequest): Done
  cancelOAuth(): Done
  /** Hands over the code or address that the user pasted. */
  submitOAuth(payload: { code: string }): Done

  /** The same accounts in their legacy form. */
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
