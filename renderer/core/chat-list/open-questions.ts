import { create } from "zustand"
import { createJSONStorage, persist } from "zustand/middleware"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { hostEvents } from "../host/host-events.ts"

/** What an agent has asked the user. Its work stands still until there is an answer. */
export interface OpenQuestion {
  id: string | undefined
  runId: string
  sessionKey: string
}

/** The questions of all chats, also of those that the page hasn't loaded. A page that is loaded anew still knows them. */
export const useOpenQuestions = create(
  persist((): { questions: readonly OpenQuestion[] } => ({ questions: [] }), {
    name: "tessro-open-questions",
    storage: createJSONStorage(() => sessionStorage),
  }),
)

export function questionsAfter(
  questions: readonly OpenQuestion[],
  event: RuntimeEvent,
): readonly OpenQuestion[] {
  const { type, runId, sessionKey } = event
  if (type === "run.ended") {
    // Only the connection to the gateway was lost: its run still waits for the answer.
    if (event.recoveryReason === "gateway_interrupted") return questions
    return questions.filter(question => question.runId !== runId)
  }
  if (type !== "approval.updated") return questions
  const id = event.itemId ?? event.toolCallId
  const others = questions.filter(question => question.id !== id)
  return event.status === "pending" && sessionKey ? [...others, { id, runId, sessionKey }] : others
}

let isFollowing = false

/** For the life of the window, however often it is called. */
export function followQuestions(): void {
  if (isFollowing) return
  isFollowing = true
  hostEvents.onChatRuntimeEvent(event => {
    const { questions } = useOpenQuestions.getState()
    const after = questionsAfter(questions, event)
    if (after !== questions) useOpenQuestions.setState({ questions: after })
  })
  // With the gateway its questions go. Those that still matter are asked again.
  hostEvents.onGatewayExit(() => useOpenQuestions.setState({ questions: [] }))
}
