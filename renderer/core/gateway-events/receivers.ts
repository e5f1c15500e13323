import type { ChatMessage, ChatStore } from "../../chat-state/types.ts"

/** Loads a store on first use: the stores of chat, settings and gateway need each other. */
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
  backgroundRuns: () => import("../../chat-state/turn/background.ts"),
  cronHistory: () => import("../../chat-state/cron-history.ts"),
}
