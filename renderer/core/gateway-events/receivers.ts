import type { ChatMessage, ChatStore } from "../../chat-state/types.ts"

/** Loads a store on first use. */
type Load<T> = () => Promise<T>

/** What the router asks of the chat store. */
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
    | "refreshAdmissions"
    | "handleChatEvent"
    | "handleRuntimeEvent"
    | "handleAdmission"
  >
  setState(change: Pick<ChatStore, "sessionLastActivity">): void
}

/** The stores that take events. An event that nobody takes is dropped. */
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

/** Their page enters them when it starts: they need the gateway's store themselves, so it can't load them. */
export const receivers: Receivers = {}
