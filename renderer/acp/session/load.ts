import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { isCronSessionKey } from "../../../common/session-keys.ts"
import { cronHistoryToSessionUpdates, fetchCronSessionHistory } from "../../chat-state/session-updates.ts"
import type { SessionUpdate } from "../timeline/reducer.ts"
import { backgroundSessions, contentOf, keepInBackground } from "./background.ts"
import { applyEvents } from "./events.ts"
import { followUnfinishedRun } from "./follow-unfinished-run.ts"
import { askToLoad, endLoad, returnWaitingPrompt } from "./host-load.ts"
import { imageEvidence } from "./image-evidence.ts"
import { keptPrompts, promptsOf, promptsRead, showPromptsOf } from "./prompt-outbox.ts"
import { sendWaitingPrompt, sendWaitingUnder } from "./prompts.ts"
import { contentOfLoaded, showLoadedSession } from "./show-loaded.ts"
import { emptySession, getSession, setSession } from "./state.ts"
import { cancelSupplements } from "./transcript/supplement.ts"
import type { KeptPrompt, SessionPlace } from "./types.ts"
import { visit } from "./visit.ts"

/** Shows a new session that only this page knows. The agent creates it with the first prompt. */
export function prepareLocalSession(place: SessionPlace): void {
  leaveSession()
  imageEvidence.source?.sessionStarted(place.sessionKey)
  setSession(emptySession(place))
}

/** Reloads the shown session, which stays as it is until the response arrives. */
export async function reloadSession(): Promise<void> {
  const { activeSessionKey: sessionKey, workspaceRoot, cwd, withoutFolder } = getSession()
  if (!sessionKey || !workspaceRoot || !cwd) return
  await loadSession({ sessionKey, workspaceRoot, cwd, ...(withoutFolder && { withoutFolder }) }, true)
}

/** Returns false if it failed, or if another session was requested in the meantime. */
export async function loadSession(request: AcpLoadRequest, isShownAlready = false): Promise<boolean> {
  const { sessionKey } = request
  // The host accepts prompts only for the session that it has open, so prompts for the previous session go first.
  const before = keptPrompts.values().some(awaitsLoad) ? visit.arrival : undefined
  leaveSession()
  const { number } = visit
  const isOvertaken = () => visit.number !== number

  const known = backgroundSessions.get(sessionKey)
  if (isShownAlready) setSession({ loading: true })
  else setSession({ ...emptySession(request), ...(known && contentOf(known)), loading: true })
  showPromptsOf(sessionKey)

  const arrival = arrive(request, before, isOvertaken)
  visit.arrival = arrival
  const loaded = await arrival
  if (!loaded || isOvertaken()) return false
  const { answer: first, cronUpdates } = loaded
  if (!first.success) {
    if (isShownAlready) stayAsBefore(request)
    else endLoad(request, first.error)
    return false
  }
  // The page was reloaded during the reply, and lacks its beginning.
  const isUnknownRun =
    first.resumedActivePrompt === true && backgroundSessions.get(sessionKey)?.generation !== first.generation
  const answer = isUnknownRun ? await askToLoad({ ...request, replay: true }) : first
  if (isOvertaken()) return false
  if (!answer.success) {
    endLoad(request, answer.error)
    return false
  }
  // The replay includes these updates.
  if (isUnknownRun) visit.heldEvents = visit.heldEvents.filter(({ kind }) => kind !== "update")
  showLoadedSession(request, { answer, cronUpdates })
  followUnfinishedRun(request).catch(error =>
    console.error("A reply could not be followed to its end:", error),
  )
  return true
}

/** Called when a reload failed: the host still has the session open as it was. */
function stayAsBefore({ sessionKey }: AcpLoadRequest): void {
  backgroundSessions.delete(sessionKey)
  setSession({ loading: false })
  applyEvents(visit.heldEvents.splice(0))
  sendWaitingPrompt(sessionKey)
}

function leaveSession(): void {
  keepInBackground()
  cancelSupplements()
  visit.number++
  visit.heldEvents = []
}

const awaitsLoad = ({ stage, generation }: KeptPrompt) => stage === "waiting" && generation === undefined

/**
 * Makes the host open the session, and reads the history of a scheduled task. If the user has left the session by then,
 * prompts that waited for it are sent all the same.
 */
async function arrive(
  request: AcpLoadRequest,
  before: Promise<unknown> | undefined,
  isOvertaken: () => boolean,
): Promise<{ answer: AcpLoadResult; cronUpdates: SessionUpdate[] } | undefined> {
  const { sessionKey } = request
  const isWanted = () => !isOvertaken() || promptsOf(sessionKey).some(awaitsLoad)
  if (before) await before
  if (!isWanted()) return undefined
  const answer = await askToLoad(request)
  await promptsRead
  const hasHistory = answer.success && !request.createIfMissing && !isOvertaken()
  const cronUpdates = hasHistory ? await readCronHistory(sessionKey) : []
  const loaded = { answer, cronUpdates }
  if (!isOvertaken() || !isWanted()) return loaded
  if (!answer.success) returnWaitingPrompt(sessionKey)
  else if (!answer.resumedActivePrompt && answer.generation !== undefined) {
    backgroundSessions.set(sessionKey, contentOfLoaded(sessionKey, { answer, cronUpdates }))
    sendWaitingUnder(sessionKey, answer.generation)
  }
  return loaded
}

async function readCronHistory(sessionKey: string): Promise<SessionUpdate[]> {
  if (!isCronSessionKey(sessionKey)) return []
  const messages = await fetchCronSessionHistory(sessionKey).catch(() => [])
  return cronHistoryToSessionUpdates(sessionKey, messages).map(notification => ({
    notification,
    historical: true,
  }))
}
