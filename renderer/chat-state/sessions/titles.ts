import { sleep } from "../../core/sleep.ts"
import { getChat, setChat } from "../chat-store.ts"
import { classifyHistoryError } from "../history/load/error-kinds.ts"
import type { ChatSessionSummary } from "../types.ts"
import {
  beginTitleRequest,
  recordTitleOutcome,
  releaseTitleRequest,
  type TitleRequest,
  titleCandidate,
} from "./title-requests.ts"
import { listedTitle, truncateTitle } from "./title-text.ts"
import { applySessionSummaries, fetchSessionSummaries } from "./transcript-summaries.ts"

const retryDelaysMs = [2000, 5000, 10_000]

/** Takes over the titles of listed sessions, for those that have none in `sessionLabels`. */
export function seedSessionLabels(sessions: readonly ChatSessionSummary[]): void {
  const { sessionLabels } = getChat()
  const added = sessions
    .filter(({ key }) => !sessionLabels[key])
    .map(session => [session.key, listedTitle(session)])
    .filter(([, title]) => title)
  if (added.length) setChat({ sessionLabels: { ...sessionLabels, ...Object.fromEntries(added) } })
}

/** Gives each session without a title the user's first text as title. */
export async function resolveTitles(): Promise<void> {
  const { sessions, sessionLabels, sessionLastActivity } = getChat()
  let requests = sessions
    .filter(({ createdLocally }) => !createdLocally)
    .map(session => titleCandidate(session, sessionLabels, sessionLastActivity))
    .filter(request => request !== null)
  for (const delay of [...retryDelaysMs, null]) {
    requests = requests.filter(beginTitleRequest)
    if (!requests.length || (await requestTitles(requests)) || delay === null) return
    await sleep(delay)
  }
}

/**
 * Returns false if the gateway is still starting, and a retry may succeed. Only for a main process that asks the
 * gateway for the summaries: this one reads them from the disk.
 */
async function requestTitles(requests: readonly TitleRequest[]): Promise<boolean> {
  try {
    const summaries = await fetchSessionSummaries(requests.map(({ sessionKey }) => sessionKey))
    applySessionSummaries(summaries)
    const titled = summaries.filter(({ firstUserText }) => truncateTitle(firstUserText))
    const titledKeys = new Set(titled.map(({ sessionKey }) => sessionKey))
    for (const each of requests)
      recordTitleOutcome(each, titledKeys.has(each.sessionKey) ? "labeled" : "empty")
    return true
  } catch (error) {
    const isStarting = classifyHistoryError(error) === "gateway_startup"
    for (const each of requests) {
      if (isStarting) releaseTitleRequest(each)
      else recordTitleOutcome(each, "error")
    }
    return !isStarting
  }
}
