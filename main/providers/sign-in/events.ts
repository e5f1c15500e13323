import type { OAuthCode } from "../../../common/host-events.ts"

/** The events of a sign-in. It ends with exactly one success or error, unless it is cancelled. */
export interface SignInEvents {
  "oauth:start": [{ provider: string; accountId: string }]
  "oauth:code": [OAuthCode]
  "oauth:success": [{ provider: string; accountId: string }]
  "oauth:error": [{ message: string }]
}

export interface SignInOptions {
  accountId?: string
  label?: string
}
