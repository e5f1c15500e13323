import { parseModelRef } from "../../common/model-refs.ts"
import { platformProviderKey } from "../../common/platform-account.ts"
import { getEffectiveModelRefForSession } from "./effective-model.ts"
import { isBillingError, runErrorText } from "./run-errors.ts"
import { findSession, withEntry } from "./sessions/entries.ts"
import { getChat, setChat } from "./state.ts"
import { toMillis } from "./to-millis.ts"
import type { ChatMessage } from "./types.ts"

/** The credit at LumarixAI. Other providers run out of money too, but that is paid elsewhere. */

let roseAt = 0

/** Whether a chat has failed because the user's credit is used up. */
export function lacksCredit(error: unknown, sessionKey: string): boolean {
  if (!isBillingError(error)) return false
  return parseModelRef(getEffectiveModelRefForSession(sessionKey))?.providerKey === platformProviderKey
}

/** What the user reads when a chat has failed. Other providers' words on money stay as they are. */
export const failureText = (error: string, sessionKey: string): string =>
  isBillingError(error) && !lacksCredit(error, sessionKey) ? error : runErrorText(error)

/** There is credit again. A reply in another chat may go on all the while. */
export function forgetCreditErrors(): void {
  roseAt = Date.now()
  const { error, runError, currentSessionKey: key, sessions } = getChat()
  if (![error, runError].some(one => lacksCredit(one, key))) return
  const isListed = findSession(sessions, key) !== undefined
  setChat({
    error: null,
    runError: null,
    ...(isListed && { sessions: withEntry(sessions, key, { hasActiveRun: false, status: undefined }) }),
  })
}

/** The history still tells of a failure when the credit has come since. */
export const isPaidSince = (message: ChatMessage | undefined, failure: string, sessionKey: string): boolean =>
  toMillis(message?.timestamp ?? Number.POSITIVE_INFINITY) < roseAt && lacksCredit(failure, sessionKey)
