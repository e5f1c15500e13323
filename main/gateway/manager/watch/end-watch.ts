import type { GatewayCore } from "../core.ts"

/** Ends everything that watches the connection. To be called when it is gone. */
export function endConnectionWatch({ heartbeat, healthCheck, supervision }: GatewayCore) {
  heartbeat.stop()
  healthCheck.stop()
  supervision.interruptAll()
  supervision.clear()
}
