import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { askToLoad, endLoad } from "./host-load.ts"
import { moveQueuedPrompt } from "./memory.ts"
import { brokenOffText, isBrokenOff } from "./recovery.ts"
import { showLoadedSession } from "./show-loaded.ts"
import { getSession, isShown, setSession } from "./state.ts"
import { watchUnfinishedRun } from "./unfinished-runs.ts"

/** Once the reply has ended, its session is loaded like any other. What is shown stays until then. */
export function followUnfinishedRun(request: AcpLoadRequest): void {
  const { sessionKey } = request
  const { generation } = getSession()
  watchUnfinishedRun(sessionKey, {
    generation,
    onEnd: report => {
      loadAfresh(request, generation)
        .then(isLoaded => {
          if (isLoaded && isBrokenOff(report)) setSession({ error: brokenOffText() })
        })
        .catch(error => console.error("The chat could not be loaded after its reply:", error))
    },
  })
}

async function loadAfresh(request: AcpLoadRequest, generation: number): Promise<boolean> {
  const { sessionKey } = request
  for (let delay = 250; isShown(sessionKey, generation); delay = Math.min(2 * delay, 2000)) {
    const answer = await askToLoad(request)
    if (!isShown(sessionKey, generation)) return false
    if (!answer.success) {
      endLoad(answer.error)
      return false
    }
    if (!answer.resumedActivePrompt) {
      moveQueuedPrompt(sessionKey, answer.generation)
      showLoadedSession(request, { answer })
      return true
    }
    // The report of a run's end comes a little before the host counts its prompt as answered.
    await new Promise(resolve => setTimeout(resolve, delay))
  }
  return false
}
