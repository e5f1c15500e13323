import type { GatewayCore } from "../core.ts"

/** The connection is gone, and with it all that was watched over it. */
export function endConnectionWatch({ heartbeat, healthCheck, supervision }: GatewayCore) {
  heartbeat.stop()
  healthCheck.stop()
  supervision.interruptAll()
  supervision.clear()
}
