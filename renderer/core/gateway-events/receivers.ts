import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import type { ChatMessage, ChatStore } from "../../chat-state/types.ts"
import type { ChatEvent } from "./chat-event.ts"

/** Loads a store on first use: the stores of chat, settings and gateway need each other. */
type Load<T> = () => Promise<T>

/** What the router asks of the chat store. The events whose handlers it lacks are dropped. */
export interface ChatReceiver {
  getState(): Pick<
    ChatStore,
    | "sessions"
    | "currentSessionKey"
    | "currentAgentId"
    | "activeRunId"
    | "sessionLastActivity"
    | "loadSessions"
    | "loadHistory"
  > & {
    refreshAdmissions?(sessionKey: string, agentId?: string): Promise<void>
    handleChatEvent?(event: ChatEvent): void
    handleRuntimeEvent?(event: RuntimeEvent): void
    handleAdmission?(admission: ChatAdmission): void
  }
  setState(change: Pick<ChatStore, "sessionLastActivity">): void
}

/** Each line is a store that takes events. An event without a line is dropped. */
export interface Receivers {
  chat?: Load<ChatReceiver>
  /** Told when the run of a chat in the background has ended. */
  backgroundRuns?: Load<{ syncCachedSessionRunIdle(sessionKey: string): void }>
  /** Reads what a scheduled run has written. */
  cronHistory?: Load<{
    fetchCronSessionHistory(sessionKey: string, limit?: number): Promise<ChatMessage[]>
    messageContentText(content: unknown): string
  }>
}

export const receivers: Receivers = {
  chat: async () => (await import("../../chat-state/store.ts")).useChatStore,
  backgroundRuns: () => import("../../chat-state/sessions/run-state.ts"),
  cronHistory: () => import("../../chat-state/cron-history.ts"),
}
