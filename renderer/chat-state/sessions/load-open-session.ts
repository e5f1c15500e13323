import { getChat } from "../chat-store.ts"
import { loadHistory } from "../history/load-history.ts"
import { refreshAdmissions } from "../runs/handle-admission.ts"

/** Loads the open chat's messages and the state of its runs. */
export async function loadOpenedSession(): Promise<void> {
  const { currentSessionKey, currentAgentId } = getChat()
  await Promise.all([refreshAdmissions(currentSessionKey, currentAgentId), loadHistory()])
}
