import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { askToLoad, endLoad } from "./host-load.ts"
import { moveQueuedPrompt, openSends, visit } from "./memory.ts"
import { brokenOffText } from "./recovery.ts"
import { showLoadedSession } from "./show-loaded.ts"
import { getSession, setSession } from "./state.ts"
import { type RunEnd, watchUnfinishedRun } from "./unfinished-runs.ts"

const pause = (ms: number) => new Promise<undefined>(resolve => setTimeout(resolve, ms, undefined))

/**
 * Once the reply has ended, its session is loaded like any other. What is shown stays until then. The host is also
 * asked now and then: a report that never comes must not leave the chat at work for ever.
 */
export async function followUnfinishedRun(request: AcpLoadRequest): Promise<void> {
  const { sessionKey } = request
  const { generation } = getSession()
  const { number } = visit
  const isGoing = () => visit.number === number && getSession().sending && !openSends.has(sessionKey)
  const reported = Promise.withResolvers<RunEnd>()
  watchUnfinishedRun(sessionKey, { generation, onEnd: reported.resolve })

  let end: RunEnd | undefined
  for (let delay = 250; ; delay = end ? 250 : Math.min(2 * delay, 30_000)) {
    // The report of a run's end comes a little before the host counts its prompt as answered.
    if (end) await pause(delay)
    else end = await Promise.race([reported.promise, pause(delay)])
    if (!isGoing()) return

    const answer = await askToLoad(request)
    if (visit.number !== number) return
    if (!answer.success) return endLoad(answer.error)
    if (answer.resumedActivePrompt) continue
    moveQueuedPrompt(sessionKey, answer.generation)
    showLoadedSession(request, { answer })
    if (end?.isBrokenOff) setSession({ error: brokenOffText() })
    return
  }
}
