import type { AcpLoadRequest } from "../../../common/host/chat.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { hostAnswer } from "./host-answer.ts"
import { changePrompt, promptAt } from "./kept-prompts.ts"
import { setSession } from "./state.ts"
import { visit } from "./visit.ts"

export const askToLoad = (request: AcpLoadRequest) =>
  hostAnswer(hostApi.chat.loadAcpSession(request), "ACP session load failed")

/** No session is open then, so that the page can load it again. */
export function endLoad({ sessionKey }: AcpLoadRequest, error: string): void {
  visit.heldEvents = []
  returnWaitingPrompt(sessionKey)
  setSession({
    ...{ activeSessionKey: null, workspaceRoot: null, cwd: null },
    ...{ loading: false, sending: false, recovering: false, recovery: null },
    error,
  })
}

/** What was written for a chat that doesn't come goes back to the composer. */
export function returnWaitingPrompt(sessionKey: string): void {
  const prompt = promptAt(sessionKey, "waiting")
  if (!prompt?.onSettled) return
  changePrompt(prompt.messageId, { stage: "returned", onSettled: undefined })
  prompt.onSettled(false)
}
