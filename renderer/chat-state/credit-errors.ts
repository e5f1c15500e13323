/** Errors about the user's credit at LumarixAI. Other providers can lack money, too, but that is paid elsewhere. */

import { parseModelRef } from "../../common/model-refs.ts"
import { platformProviderKey } from "../../common/platform-account.ts"
import { getChat, setChat } from "./chat-store.ts"
import { getEffectiveModelRefForSession } from "./effective-model.ts"
import { isBillingError, runErrorText } from "./run-errors.ts"
import { findSession, withEntry } from "./sessions/chat-list-entries.ts"
import { toMillis } from "./to-millis.ts"
import type { ChatMessage } from "./types.ts"

/**
 * Milliseconds since 1970. Lost when the page reloads: the history then shows an error from before again, with the
 * button to pay.
 */
let creditRoseAt = 0

/** Whether a chat's error means that the user's credit is used up. */
export function isCreditError(error: unknown, sessionKey: string): boolean {
  if (!isBillingError(error)) return false
  return parseModelRef(getEffectiveModelRefForSession(sessionKey))?.providerKey === platformProviderKey
}

/** Returns the message for a chat's error. Errors about money at other providers stay as they are. */
export const chatErrorText = (error: string, sessionKey: string): string =>
  isBillingError(error) && !isCreditError(error, sessionKey) ? error : runErrorText(error)

/**
 * To be called when the credit has risen. Removes the error about it from the open chat of the Legacy page: see
 * `clearBillingErrors`, which does the same for the ACP page. Other chats stay as they are, since a reply may be in
 * progress there.
 */
export function clearLegacyCreditError(): void {
  creditRoseAt = Date.now()
  const { error, runError, currentSessionKey: key, sessions } = getChat()
  if (![error, runError].some(one => isCreditError(one, key))) return
  const isListed = findSession(sessions, key) !== undefined
  setChat({
    error: null,
    runError: null,
    ...(isListed && { sessions: withEntry(sessions, key, { hasActiveRun: false, status: undefined }) }),
  })
}

/** Whether a failure in the history was about credit, and the credit has risen since. */
export const isOutdatedCreditError = (
  message: ChatMessage | undefined,
  failure: string,
  sessionKey: string,
): boolean =>
  toMillis(message?.timestamp ?? Number.POSITIVE_INFINITY) < creditRoseAt &&
  isCreditError(failure, sessionKey)
