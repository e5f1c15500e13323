import type { Receivers } from "../core/gateway-events/receivers.ts"

/** The chat's handlers of the gateway's events. Each one is imported for its first event. */
export const chatReceivers: Receivers = {
  chat: async () => (await import("./store.ts")).useChatStore,
  backgroundRuns: () => import("./turn/background.ts"),
  cronHistory: () => import("./cron-history.ts"),
}
