import type { Receivers } from "../core/gateway-events/receivers.ts"

/** The chat's handlers of the gateway's events. Each one is imported for its first event. */
export const chatReceivers: Receivers = {
  chat: async () => (await import("./use-chat-store.ts")).useChatStore,
  backgroundRuns: () => import("./turn/background-turns.ts"),
  cronHistory: () => import("./cron-history.ts"),
}
