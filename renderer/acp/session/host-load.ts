import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { callChatHost } from "./call-host.ts"
import { changePrompt, promptAt, returnedToComposer } from "./prompt-outbox.ts"
import { getSession, setSession } from "./session-store.ts"
import { removePrompt } from "./show-prompt.ts"
import { visit } from "./visit.ts"

export const requestLoad = (request: AcpLoadRequest) =>
  callChatHost(() => hostApi.chat.loadAcpSession(request), "ACP session load failed")

/** Shows the error and clears the active session, so that the page can load it again. */
export function failLoad({ sessionKey }: AcpLoadRequest, error: string): void {
  visit.heldEvents = []
  const returned = returnWaitingPrompt(sessionKey)
  const { timeline } = getSession()
  setSession({
    timeline: returned ? removePrompt(timeline, returned) : timeline,
    activeSessionKey: null,
    workspaceRoot: null,
    cwd: null,
    loading: false,
    sending: false,
    recovering: false,
    recovery: null,
    error,
  })
}

/** Gives the prompt that waited for a failed load back to the composer. Returns its message id. */
export function returnWaitingPrompt(sessionKey: string): string | undefined {
  const prompt = promptAt(sessionKey, "waiting")
  if (!prompt?.onSettled) return undefined
  changePrompt(prompt.messageId, { ...returnedToComposer, onSettled: undefined })
  prompt.onSettled(false)
  return prompt.messageId
}
