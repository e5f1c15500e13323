import { sessionNotLoaded } from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { hostAnswer } from "./host-answer.ts"
import { sendWaitingPrompt } from "./prompts.ts"
import { getSession, setSession } from "./state.ts"
import { visit } from "./visit.ts"

/** Asks the agent to stop. The reply ends when the prompt's own answer comes. */
export async function cancelPrompt(): Promise<void> {
  const { activeSessionKey: sessionKey, recovery } = getSession()
  if (!sessionKey) return
  const { number } = visit
  setSession({ cancelling: true, error: null })
  const answer = await hostAnswer(() => hostApi.chat.cancelAcpSession({ sessionKey }), "ACP cancel failed")
  if (visit.number !== number) return
  setSession({ cancelling: false })
  // With its process gone, a run that was being recovered has ended all the same.
  const hasFailed = !answer.success && !(recovery && answer.error === sessionNotLoaded)
  if (hasFailed) setSession({ error: answer.error })
  sendWaitingPrompt(sessionKey)
}
