import type { StartupStep } from "./step.ts"

export const gatewayManagerStep: StartupStep = {
  name: "gateway manager",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    const [{ GatewayManager }, { ChatHistoryLimiter }, { syncCustomProviderRoutes }] = await Promise.all([
      import("../../gateway/manager/gateway-manager.ts"),
      import("../../gateway/host/chat-history-limiter.ts"),
      import("../../providers/gateway-files/sync-before-start.ts"),
    ])
    parts.gatewayManager = new GatewayManager({ beforeManagedProcessSpawn: syncCustomProviderRoutes })
    parts.chatHistoryLimiter = new ChatHistoryLimiter()
  },
}
