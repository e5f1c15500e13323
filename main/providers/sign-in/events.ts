import type { OAuthCode } from "../../../common/host-events.ts"

/** What a sign-in tells, each as a list of arguments. It ends with exactly one success or error, or is cancelled. */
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
