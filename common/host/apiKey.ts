/** The signed-in user, as far as the platform tells. */
export interface PlatformUserInfo {
  userId?: string | number
  userName?: string
  nickName?: string
  /** A picture's address. */
  avatar?: string
  email?: string
  phone?: string
  dept?: string
  company?: string
  roles?: string[]
}

/** A request to the platform. The path may hold a query. */
export interface PlatformRequest {
  path: string
  method?: string
  headers?: Record<string, string>
  /** Sent as JSON. */
  body?: unknown
}

/** The status is 0 when no answer came. `body` is parsed JSON, or text that is none. */
export type PlatformAnswer =
  | { success: true; status: number; body: unknown }
  | { success: false; status: number; body?: unknown; error?: string }

export type SignInAnswer =
  { success: true; info: PlatformUserInfo | null } | { success: false; error: string }

/** The user's account on the LumarixAI platform. The key itself never comes back to the page. */
export interface ApiKeyActions {
  /** What signing in needs, without a key. */
  publicAuth(payload: PlatformRequest): PlatformAnswer
  status(): {
    /** A key is stored. */
    saved: boolean
    /** This version knows where the platform is. */
    hasAddress: boolean
    /** Addresses of WeChat's login script and of the picture with the bank details. Empty when not set up. */
    wechatLoginScript: string
    transferImage: string
    /** That of the platform's clock, as "+08:00"; empty when it is this computer's. */
    utcOffset: string
  }
  /** Stores the key if the platform accepts it. */
  validate(payload: { apiKey: string }): SignInAnswer
  /** Stores the key of a sign-in that has just succeeded. */
  acceptLogin(payload: { apiKey: string }): SignInAnswer
  value(payload?: { verify?: boolean }): {
    /** Masked. */
    apiKey: string | null
    saved: boolean
    verified: boolean
    info: PlatformUserInfo | null
    /** Why the platform could not be asked; the user stays signed in. */
    error?: string
  }
  /** A request with the user's key. */
  proxy(payload: PlatformRequest & { apiPrefix?: string }): PlatformAnswer
  /** Without `force` the platform is asked once in five minutes. */
  refreshCatalog(payload?: { force?: boolean }): {
    success: boolean
    refreshed: boolean
    throttled: boolean
    /** Their ids. */
    models: string[]
    reason?: string
  }
  /** Signs the user out. */
  clear(): { success: true } | { success: false; error: string }
}
