/** Tracks the requests for titles: a chat's title is requested once, and again only after the chat has changed. */

import { isMainSessionKey } from "../../../common/session-keys.ts"
import type { ChatSessionSummary, ChatState } from "../types.ts"
import { listedTitle } from "./title-text.ts"

export type TitleOutcome = "labeled" | "empty" | "error" | "backend-label"

export interface TitleRequest {
  sessionKey: string
  version: string
}

/** Requests in progress: their versions, by session key. */
const inFlight = new Map<string, string>()
/**
 * Requests that have ended, by session key. They prevent another one for the same version, which only matters for
 * "empty" and "error": with the other outcomes, the chat has a title. The outcome itself isn't read.
 */
const outcomes = new Map<string, { version: string; outcome: TitleOutcome }>()

type Activity = ChatState["sessionLastActivity"]

/** Returns a text that changes with the chat's last activity, its label or its derived title. */
export function titleVersion(session: ChatSessionSummary, activity: Activity): string {
  const title = [session.label, session.derivedTitle].map(text => text?.trim()).find(Boolean)
  return `${session.updatedAt ?? activity[session.key] ?? "none"}|${title ?? ""}`
}

const wasRequested = ({ sessionKey, version }: TitleRequest) =>
  inFlight.get(sessionKey) === version || outcomes.get(sessionKey)?.version === version

/** Returns the request for a session's title, or null if there is no need for one. `labels` are the titles shown. */
export function titleCandidate(
  session: ChatSessionSummary,
  labels: ChatState["sessionLabels"],
  activity: Activity,
): TitleRequest | null {
  const { key, displayName } = session
  const hasName = displayName?.trim() && displayName !== key
  if ((isMainSessionKey(key) && hasName) || labels[key]?.trim()) return null
  const request = { sessionKey: key, version: titleVersion(session, activity) }
  if (listedTitle(session)) {
    recordTitleOutcome(request, "backend-label")
    return null
  }
  return wasRequested(request) ? null : request
}

export function beginTitleRequest(request: TitleRequest): boolean {
  if (wasRequested(request)) return false
  inFlight.set(request.sessionKey, request.version)
  return true
}

export function recordTitleOutcome(request: TitleRequest, outcome: TitleOutcome): void {
  releaseTitleRequest(request)
  outcomes.set(request.sessionKey, { version: request.version, outcome })
}

export function releaseTitleRequest({ sessionKey, version }: TitleRequest): void {
  if (inFlight.get(sessionKey) === version) inFlight.delete(sessionKey)
}

export function forgetTitleState(sessionKey: string): void {
  inFlight.delete(sessionKey)
  outcomes.delete(sessionKey)
}
