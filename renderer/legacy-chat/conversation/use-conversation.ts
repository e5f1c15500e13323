import { create } from "zustand"
import { workspaceOf } from "../../chat-state/session-workspace.ts"
import type { ChatState } from "../../chat-state/types.ts"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { type ChildTranscripts, childTranscripts } from "./child-runs.ts"
import { type Conversation, readConversation } from "./conversation.ts"
import { turnsNotAwaitingImage } from "./live-turn.ts"

/**
 * Ticks while an image is pending, to notice that it is overdue: no event reports that the gateway has given up on it.
 */
export const imageClock = create(() => ({ now: Date.now() }))

const fields = [
  "currentSessionKey",
  "messages",
  "hasMoreHistory",
  "sending",
  "pendingFinal",
  "activeRunId",
  "runError",
  "runtimeRuns",
  "streamingMessage",
  "streamingTools",
] as const satisfies (keyof ChatState)[]

let last: { inputs: readonly unknown[]; conversation: Conversation } | undefined

/** Caches the latest result, since all parts of the page need it after each change. */
function conversationOf(chat: ChatState, transcripts: ChildTranscripts, now: number): Conversation {
  const workspacePath = workspaceOf(chat.currentSessionKey)
  const inputs = [transcripts, now, workspacePath, ...fields.map(field => chat[field])]
  if (!last?.inputs.every((input, index) => input === inputs[index])) {
    last = { inputs, conversation: readConversation(chat, transcripts, now, workspacePath) }
  }
  return last.conversation
}

/** Returns what the page shows now. */
export const currentConversation = (): Conversation =>
  conversationOf(useChatStore.getState(), childTranscripts.getState(), imageClock.getState().now)

/** Stops waiting for an image. The run that requested it is already over, so there is nothing to abort. */
export function stopWaitingForImage(): void {
  const { current } = currentConversation()
  if (current) turnsNotAwaitingImage.add(current.key)
  imageClock.setState({ now: Date.now() })
}

export function useConversation<T>(select: (conversation: Conversation) => T): T {
  const transcripts = childTranscripts()
  const now = imageClock(clock => clock.now)
  return useChatStore(chat => select(conversationOf(chat, transcripts, now)))
}
