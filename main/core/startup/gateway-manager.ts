import type { StartupStep } from "./step.ts"

export const gatewayManagerStep: StartupStep = {
  name: "gateway manager",
  inTestMode: true,
  awaited: true,
  async run(parts) {
    const [{ GatewayManager }, { ChatHistoryLimiter }] = await Promise.all([
      import("../../gateway/manager/gateway-manager.ts"),
      import("../../gateway/host/chat-history-limiter.ts"),
    ])
    parts.gatewayManager = new GatewayManager()
    parts.chatHistoryLimiter = new ChatHistoryLimiter()
  },
}
