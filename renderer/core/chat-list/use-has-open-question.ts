import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { useOpenQuestions } from "./open-questions.ts"

/** Whether the agent of the open chat waits for the user's answer. */
export function useHasOpenQuestion(): boolean {
  const sessionKey = useChatStore(chat => chat.currentSessionKey)
  return useOpenQuestions(open => open.questions.some(question => question.sessionKey === sessionKey))
}
