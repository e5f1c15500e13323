import type { AcpLoadRequest, AcpLoadResult } from "../../../common/host/chat.ts"
import { isCronSessionKey } from "../../../common/session-keys.ts"
import { cronHistoryToSessionUpdates, fetchCronSessionHistory } from "../../chat-state/session-updates.ts"
import type { SessionUpdate } from "../timeline/reducer.ts"
import { backgroundSessions, contentOf, keepInBackground } from "./background-sessions.ts"
import { applyEvents } from "./events.ts"
import { followUnfinishedRun } from "./follow-unfinished-run.ts"
import { failLoad, requestLoad, returnWaitingPrompt } from "./host-load.ts"
import { imageEvidence } from "./image-evidence.ts"
import { outbox, promptsOf, promptsRead, showPromptsOf } from "./prompt-outbox.ts"
import { sendQueuedPrompt, sendQueuedPromptOf } from "./prompts.ts"
import { emptySession, getSession, setSession } from "./session-store.ts"
import { contentOfLoaded, showLoadedSession } from "./show-loaded.ts"
import { cancelSupplements } from "./transcript/supplement.ts"
import type { OutboxPrompt, SessionPlace } from "./types.ts"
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

/** Loads a session and shows it. Returns false if that failed, or if another one was requested in the meantime. */
export async function loadSession(request: AcpLoadRequest, isShownAlready = false): Promise<boolean> {
  const { sessionKey } = request
  // The host accepts prompts only for the session that it has open, so prompts for the previous session go first.
  const before = outbox.values().some(awaitsLoad) ? visit.hostLoad : undefined
  leaveSession()
  const { id } = visit
  const isStale = () => visit.id !== id

  const background = backgroundSessions.get(sessionKey)
  if (isShownAlready) setSession({ loading: true })
  else setSession({ ...emptySession(request), ...(background && contentOf(background)), loading: true })
  showPromptsOf(sessionKey)

  const hostLoad = openOnHost(request, before, isStale)
  visit.hostLoad = hostLoad
  const loaded = await hostLoad
  if (!loaded || isStale()) return false
  const { response: first, cronUpdates } = loaded
  if (!first.success) {
    if (isShownAlready) abortReload(request)
    else failLoad(request, first.error)
    return false
  }
  // The page was reloaded during the reply, and lacks its beginning.
  const isUnknownRun =
    first.resumedActivePrompt === true && backgroundSessions.get(sessionKey)?.generation !== first.generation
  const response = isUnknownRun ? await requestLoad({ ...request, replay: true }) : first
  if (isStale()) return false
  if (!response.success) {
    failLoad(request, response.error)
    return false
  }
  // The replay includes these updates.
  if (isUnknownRun) visit.heldEvents = visit.heldEvents.filter(({ kind }) => kind !== "update")
  showLoadedSession(request, { response, cronUpdates })
  followUnfinishedRun(request).catch(error =>
    console.error("A reply could not be followed to its end:", error),
  )
  return true
}

/** Continues with the session as it was, after a reload has failed: the host still has it open. */
function abortReload({ sessionKey }: AcpLoadRequest): void {
  backgroundSessions.delete(sessionKey)
  setSession({ loading: false })
  applyEvents(visit.heldEvents.splice(0))
  sendQueuedPrompt(sessionKey)
}

function leaveSession(): void {
  keepInBackground()
  cancelSupplements()
  visit.id++
  visit.heldEvents = []
}

const awaitsLoad = ({ stage, generation }: OutboxPrompt) => stage === "waiting" && generation === undefined

/**
 * Makes the host open the session, and reads the history of a scheduled task. If the user has left the session by then,
 * prompts that waited for it are sent all the same.
 */
async function openOnHost(
  request: AcpLoadRequest,
  before: Promise<unknown> | undefined,
  isStale: () => boolean,
): Promise<{ response: AcpLoadResult; cronUpdates: SessionUpdate[] } | undefined> {
  const { sessionKey } = request
  const isWanted = () => !isStale() || promptsOf(sessionKey).some(awaitsLoad)
  if (before) await before
  if (!isWanted()) return undefined
  const response = await requestLoad(request)
  await promptsRead
  const hasHistory = response.success && !request.createIfMissing && !isStale()
  const cronUpdates = hasHistory ? await readCronHistory(sessionKey) : []
  const loaded = { response, cronUpdates }
  if (!isStale() || !isWanted()) return loaded
  if (!response.success) returnWaitingPrompt(sessionKey)
  else if (!response.resumedActivePrompt && response.generation !== undefined) {
    backgroundSessions.set(sessionKey, contentOfLoaded(sessionKey, { response, cronUpdates }))
    sendQueuedPromptOf(sessionKey, response.generation)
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
