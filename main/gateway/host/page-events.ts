import { forwardEvent } from "../../core/host-api/page-events.ts"
import type { GatewayEmitter } from "../protocol/manager-events.ts"

const unchanged = <T>(value: T): T => value

/** Forwards the gateway's events to the page. */
export function forwardGatewayEvents(gateway: GatewayEmitter): void {
  forwardEvent(gateway, "status", "gateway:status-changed", unchanged)
  forwardEvent(gateway, "error", "gateway:error", ({ message }) => ({ message }))
  forwardEvent(gateway, "notification", "gateway:notification", unchanged)
  forwardEvent(gateway, "gateway:health", "gateway:health-changed", unchanged)
  forwardEvent(gateway, "gateway:presence", "gateway:presence-changed", unchanged)
  forwardEvent(gateway, "chat:message", "gateway:chat-message", unchanged)
  forwardEvent(gateway, "chat:runtime-event", "chat:runtime-event", unchanged)
  forwardEvent(gateway, "chat:cron-result", "chat:cron-result", unchanged)
  forwardEvent(gateway, "chat:admission", "chat:admission", unchanged)
  forwardEvent(gateway, "channel:status", "gateway:channel-status", unchanged)
  forwardEvent(gateway, "exit", "gateway:exit", code => ({ code }))
}
