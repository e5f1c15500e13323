import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { isCronSessionKey } from "../../../common/session-keys.ts"
import { cronHistoryToSessionUpdates, fetchCronSessionHistory } from "../../chat-state/session-updates.ts"
import type { SessionUpdate } from "../timeline/reducer.ts"
import { keepInBackground, runningPart } from "./background.ts"
import { followUnfinishedRun } from "./follow-unfinished-run.ts"
import { askToLoad, endLoad } from "./host-load.ts"
import { imageEvidence } from "./image-evidence.ts"
import { backgroundSessions, visit } from "./memory.ts"
import { showLoadedSession } from "./show-loaded.ts"
import { emptySession, setSession } from "./state.ts"
import { cancelSupplements } from "./transcript/supplement.ts"
import type { SessionPlace } from "./types.ts"
import { forgetUnfinishedRun } from "./unfinished-runs.ts"

/** Shows a session that only this page knows yet. Its first prompt has the agent create it. */
export function prepareLocalSession(place: SessionPlace): void {
  leaveSession()
  imageEvidence.source?.sessionStarted(place.sessionKey)
  setSession(emptySession(place))
}

/** True when the session is shown, false on failure or when another session was asked for meanwhile. */
export async function loadSession(request: AcpLoadRequest): Promise<boolean> {
  const { sessionKey } = request
  leaveSession()
  const { number } = visit
  const isOvertaken = () => visit.number !== number

  const known = backgroundSessions.get(sessionKey)
  const { generation: _earlier, ...running } = known ? runningPart(known) : {}
  setSession({ ...emptySession(request), ...running, loading: true })

  const first = await askToLoad(request)
  if (isOvertaken()) return false
  if (!first.success) {
    endLoad(first.error)
    return false
  }
  const cronUpdates = request.createIfMissing ? [] : await readCronHistory(sessionKey)
  if (isOvertaken()) return false
  // A page that began anew while the reply was running.
  const isUnknownRun =
    first.resumedActivePrompt === true && backgroundSessions.get(sessionKey)?.generation !== first.generation
  const answer = isUnknownRun ? await askToLoad({ ...request, replay: true }) : first
  if (isOvertaken()) return false
  if (!answer.success) {
    endLoad(answer.error)
    return false
  }
  // The answer holds all that was said before it.
  if (isUnknownRun) visit.heldEvents = visit.heldEvents.filter(({ kind }) => kind !== "update")

  const isUnfinished = forgetUnfinishedRun(sessionKey) || isUnknownRun
  showLoadedSession(request, { answer, cronUpdates })
  if (answer.resumedActivePrompt && isUnfinished) {
    followUnfinishedRun(request).catch(error =>
      console.error("A reply could not be followed to its end:", error),
    )
  }
  return true
}

function leaveSession(): void {
  keepInBackground()
  cancelSupplements()
  visit.number++
  visit.heldEvents = []
}

async function readCronHistory(sessionKey: string): Promise<SessionUpdate[]> {
  if (!isCronSessionKey(sessionKey)) return []
  const messages = await fetchCronSessionHistory(sessionKey).catch(() => [])
  return cronHistoryToSessionUpdates(sessionKey, messages).map(notification => ({
    notification,
    historical: true,
  }))
}
