import { logger } from "../core/logger.ts"
import type { Feature } from "../feature.ts"
import { createGatewayHostService } from "./host/gateway-service.ts"
import { forwardGatewayEvents } from "./host/page-events.ts"

export const gateway: Feature = {
  name: "gateway",
  host: parts => ({ gateway: createGatewayHostService(parts) }),
  pageEvents: ({ gatewayManager }) => forwardGatewayEvents(gatewayManager),
  stop: ({ gatewayManager }) => gatewayManager.stop(),
  async forceStop({ gatewayManager }) {
    if (await gatewayManager.forceTerminateOwnedProcessForQuit()) {
      logger.warn("Forced gateway process termination completed after quit timeout")
    }
  },
}
