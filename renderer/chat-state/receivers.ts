import type { Receivers } from "../core/gateway-events/receivers.ts"

/** What takes the gateway's events here. Each loads with its first one. */
export const chatReceivers: Receivers = {
  chat: async () => (await import("./store.ts")).useChatStore,
  backgroundRuns: () => import("./turn/background.ts"),
  cronHistory: () => import("./cron-history.ts"),
}
