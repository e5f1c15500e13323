import { loadHistory } from "../history/load-history.ts"
import { refreshAdmissions } from "../runs/handle-admission.ts"
import { getChat } from "../state.ts"

/** Brings what the open chat says, and whether something is under way there. */
export async function loadOpenedSession(): Promise<void> {
  const { currentSessionKey, currentAgentId } = getChat()
  await Promise.all([refreshAdmissions(currentSessionKey, currentAgentId), loadHistory()])
}
