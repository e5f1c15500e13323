import { parseModelRef } from "../../common/model-refs.ts"
import { platformProviderKey } from "../../common/platform-account.ts"
import { getEffectiveModelRefForSession } from "./effective-model.ts"
import { isBillingError, runErrorText } from "./run-errors.ts"
import { findSession, withEntry } from "./sessions/entries.ts"
import { getChat, setChat } from "./state.ts"
import { toMillis } from "./to-millis.ts"
import type { ChatMessage } from "./types.ts"

/** The user's credit at LumarixAI. Other providers run out of money, too, but that has to be paid elsewhere. */

let creditRoseAt = 0

/** Whether a chat's error means that the user's credit is used up. */
export function lacksCredit(error: unknown, sessionKey: string): boolean {
  if (!isBillingError(error)) return false
  return parseModelRef(getEffectiveModelRefForSession(sessionKey))?.providerKey === platformProviderKey
}

/** Returns the message for a chat's error. Errors about money at other providers stay as they are. */
export const failureText = (error: string, sessionKey: string): string =>
  isBillingError(error) && !lacksCredit(error, sessionKey) ? error : runErrorText(error)

/**
 * To be called when the credit has risen. Removes the open chat's error about it. Other chats stay as they are, since a
 * reply may be in progress there.
 */
export function forgetCreditErrors(): void {
  creditRoseAt = Date.now()
  const { error, runError, currentSessionKey: key, sessions } = getChat()
  if (![error, runError].some(one => lacksCredit(one, key))) return
  const isListed = findSession(sessions, key) !== undefined
  setChat({
    error: null,
    runError: null,
    ...(isListed && { sessions: withEntry(sessions, key, { hasActiveRun: false, status: undefined }) }),
  })
}

/** Whether a failure in the history was about credit, and the credit has risen since. */
export const isPaidSince = (message: ChatMessage | undefined, failure: string, sessionKey: string): boolean =>
  toMillis(message?.timestamp ?? Number.POSITIVE_INFINITY) < creditRoseAt && lacksCredit(failure, sessionKey)
