import { errorMessage } from "../../core/errors.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { getChat, setChat } from "../chat-store.ts"
import { noteLiveChange } from "../history/load/load-state.ts"
import { stoppedRuns } from "./ended-runs.ts"
import { cancelDeferredFailure } from "./events/fail-turn.ts"
import { withStreamedReply } from "./transitions.ts"
import { initialTurn } from "./turn-fields.ts"

/** Stops the reply in progress. Its text so far stays, and queued messages are answered next. */
export async function abortRun(): Promise<void> {
  const chat = getChat()
  const { currentSessionKey: sessionKey, activeRunId } = chat
  cancelDeferredFailure()
  noteLiveChange(sessionKey)
  if (activeRunId) stoppedRuns.add(activeRunId)
  // `activeRunId` stays until the gateway reports the run's end.
  setChat({ ...initialTurn, activeRunId, messages: withStreamedReply(chat) })
  await stopOnGateway(sessionKey, activeRunId)
}

export async function stopOnGateway(sessionKey: string, runId: string | null): Promise<void> {
  try {
    await hostApi.gateway.rpc("chat.abort", { sessionKey, ...(runId && { runId }) })
  } catch (error) {
    const text = errorMessage(error)
    if (/No run .* is going/.test(text)) {
      // The run had already ended.
      setChat(chat => (chat.activeRunId === runId && !chat.sending ? { activeRunId: null } : {}))
      return
    }
    if (runId) stoppedRuns.delete(runId)
    if (getChat().currentSessionKey === sessionKey) setChat({ error: text })
  }
}
