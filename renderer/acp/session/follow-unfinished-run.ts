import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { sleep } from "../../core/sleep.ts"
import { failLoad, requestLoad } from "./host-load.ts"
import { changePrompt, forgetPrompt, outbox, promptAt } from "./prompt-outbox.ts"
import { showLoadedSession } from "./show-loaded.ts"
import { visit } from "./visit.ts"

/**
 * Follows a run that began before the page was reloaded: the host's response to its prompt is lost. When the run ends,
 * the session is loaded again; until then, what is shown stays. Also polls the host with backoff, in case the event for
 * the end gets lost.
 */
export async function followUnfinishedRun(request: AcpLoadRequest): Promise<void> {
  const { sessionKey } = request
  const prompt = promptAt(sessionKey, "sent")
  if (!prompt?.awaitsResponse || prompt.promptAttemptId) return
  const { messageId } = prompt
  const { id } = visit
  let hasEnded = false
  const ended = new Promise<void>(resolve => {
    changePrompt(messageId, { onRunEnd: resolve })
  }).then(() => {
    hasEnded = true
  })

  for (let delay = 250; ; delay = Math.min(2 * delay, 30_000)) {
    // The event for a run's end comes shortly before the host counts its prompt as done.
    if (hasEnded) await sleep(250)
    else await Promise.race([ended, sleep(delay)])
    if (visit.id !== id || !outbox.get(messageId)?.awaitsResponse) return

    const response = await requestLoad(request)
    if (visit.id !== id) return
    if (!response.success) return failLoad(request, response.error)
    if (response.resumedActivePrompt) continue
    if (prompt.isFromTranscript) forgetPrompt(messageId)
    else changePrompt(messageId, { awaitsResponse: false })
    const waiting = promptAt(sessionKey, "waiting")
    if (waiting) changePrompt(waiting.messageId, { generation: undefined })
    showLoadedSession(request, { response })
    return
  }
}
