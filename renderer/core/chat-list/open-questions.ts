import { create } from "zustand"
import { createJSONStorage, persist } from "zustand/middleware"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { hostEvents } from "../host/host-events.ts"

/** A request for the user's permission. The agent waits until it is answered. */
export interface OpenQuestion {
  /** The id of the item or tool call that waits. The gateway always sends one of them. */
  id: string | undefined
  runId: string
  sessionKey: string
}

/** The open questions of all chats, including those that the page hasn't loaded. They survive a reload of the page. */
export const useOpenQuestions = create(
  persist((): { questions: readonly OpenQuestion[] } => ({ questions: [] }), {
    name: "tessro-open-questions",
    storage: createJSONStorage(() => sessionStorage),
  }),
)

/** Returns the questions that are open after an event. */
export function questionsAfter(
  questions: readonly OpenQuestion[],
  event: RuntimeEvent,
): readonly OpenQuestion[] {
  const { type, runId, sessionKey } = event
  if (type === "run.ended") {
    // Only the connection to the gateway was lost: the run may continue, and still waits for the answer.
    if (event.recoveryReason === "gateway_interrupted") return questions
    return questions.filter(question => question.runId !== runId)
  }
  if (type !== "approval.updated") return questions
  const id = event.itemId ?? event.toolCallId
  const others = questions.filter(question => question.id !== id)
  return event.status === "pending" && sessionKey ? [...others, { id, runId, sessionKey }] : others
}

let isFollowing = false

/** Subscribes for the life of the page. Further calls do nothing. */
export function followQuestions(): void {
  if (isFollowing) return
  isFollowing = true
  hostEvents.onChatRuntimeEvent(event => {
    const { questions } = useOpenQuestions.getState()
    const after = questionsAfter(questions, event)
    if (after !== questions) useOpenQuestions.setState({ questions: after })
  })
  // The gateway's questions are lost when its process ends. Those that still matter are asked again.
  hostEvents.onGatewayExit(() => useOpenQuestions.setState({ questions: [] }))
}
