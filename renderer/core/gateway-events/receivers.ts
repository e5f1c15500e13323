import type { ChatMessage, ChatStore } from "../../chat-state/types.ts"

/** Loads a store on first use. */
type Load<T> = () => Promise<T>

/** The part of the chat store that the router uses. */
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

/** The stores that receive the gateway's events. An event without a receiver is dropped. */
export interface Receivers {
  chat?: Load<ChatReceiver>
  /** Notified when a run of a chat in the background has ended. */
  backgroundRuns?: Load<{ syncCachedSessionRunIdle(sessionKey: string): void }>
  /** Reads what a scheduled run has written. */
  cronHistory?: Load<{
    fetchCronSessionHistory(sessionKey: string, limit?: number): Promise<ChatMessage[]>
    messageContentText(content: unknown): string
  }>
}

/**
 * Filled by the chat page's module. The router doesn't import these stores, since that would be a circle: they import
 * the gateway's store, which creates the router.
 */
export const receivers: Receivers = {}
