/** The signed-in user, as the platform describes them. */
export interface PlatformUserInfo {
  userId?: string | number
  userName?: string
  nickName?: string
  /** The URL of an image. */
  avatar?: string
  email?: string
  phone?: string
  dept?: string
  company?: string
  roles?: string[]
}

/** A request to the platform. `path` can include a query. */
export interface PlatformRequest {
  path: string
  method?: string
  headers?: Record<string, string>
  /** Sent as JSON. */
  body?: unknown
}

/**
 * `status` is 0 if there was no response. `body` is parsed JSON, the text itself if it isn't JSON, or null if it is
 * empty.
 */
export type PlatformResponse =
  | { success: true; status: number; body: unknown }
  | { success: false; status: number; body?: unknown; error?: string }

export type SignInResult =
  { success: true; info: PlatformUserInfo | null } | { success: false; error: string }

/** Requests about the user's account on the LumarixAI platform. The page never gets the stored key. */
export interface ApiKeyActions {
  /** Sends one of the requests by which the user signs in. They need no key. */
  publicAuth(payload: PlatformRequest): PlatformResponse
  status(): {
    /** Whether a key is stored. */
    saved: boolean
    /** Whether this version knows the platform's URL. */
    hasAddress: boolean
    /** The URLs of WeChat's login script and of an image with the bank details. Empty if they aren't configured. */
    wechatLoginScript: string
    transferImage: string
    /** The offset of the platform's clock, such as "+08:00". Empty if it is the same as this computer's. */
    utcOffset: string
  }
  /** Stores the key if the platform accepts it. */
  validate(payload: { apiKey: string }): SignInResult
  /** Stores a key that the platform has just issued at a sign-in, without a check. */
  acceptLogin(payload: { apiKey: string }): SignInResult
  value(payload?: { verify?: boolean }): {
    /** The masked key. */
    apiKey: string | null
    saved: boolean
    verified: boolean
    info: PlatformUserInfo | null
    /**
     * Why the key couldn't be verified. If the platform has rejected it, the user has been signed out. Any other error
     * leaves them signed in.
     */
    error?: string
  }
  /** Sends a request with the user's key. */
  proxy(payload: PlatformRequest & { apiPrefix?: string }): PlatformResponse
  /** Fetches the platform's models at most every five minutes, unless `force` is set. */
  refreshCatalog(payload?: { force?: boolean }): {
    success: boolean
    refreshed: boolean
    throttled: boolean
    /** Model ids. */
    models: string[]
    reason?: string
  }
  /** Signs the user out, and deletes the key. */
  clear(): { success: true } | { success: false; error: string }
}
