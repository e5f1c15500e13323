import { sessionNotLoaded } from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { callChatHost } from "./call-host.ts"
import { sendQueuedPrompt } from "./prompts.ts"
import { getSession, setSession } from "./session-store.ts"
import { visit } from "./visit.ts"

/** Asks the agent to stop. The reply stays in progress until the host reports its end. */
export async function cancelPrompt(): Promise<void> {
  const { activeSessionKey: sessionKey, recovery } = getSession()
  if (!sessionKey) return
  const { id } = visit
  setSession({ cancelling: true, error: null })
  const response = await callChatHost(
    () => hostApi.chat.cancelAcpSession({ sessionKey }),
    "ACP cancel failed",
  )
  if (visit.id !== id) return
  setSession({ cancelling: false })
  // If the agent's process is gone, the host reports an error although it has cancelled the recovery.
  const hasFailed = !response.success && !(recovery && response.error === sessionNotLoaded)
  if (hasFailed) setSession({ error: response.error })
  sendQueuedPrompt(sessionKey)
}
