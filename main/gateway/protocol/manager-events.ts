import type { EventEmitter } from "node:events"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { CronResult } from "../../../common/cron-result.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"

/** The events that the gateway manager emits to the rest of the application. */
export interface GatewayManagerEvents {
  status: [status: GatewayStatus]
  error: [error: Error]
  /** The exit code of the gateway that the application has started, or null if a signal ended it. */
  exit: [code: number | null]
  notification: [notification: { method: string; params?: unknown }]
  "chat:message": [message: unknown]
  "chat:admission": [admission: ChatAdmission]
  "chat:runtime-event": [event: RuntimeEvent]
  "chat:cron-result": [result: CronResult]
  "channel:status": [status: unknown]
  "gateway:ready": [payload: unknown]
  "gateway:health": [payload: unknown]
  "gateway:presence": [payload: unknown]
  /**
   * A frame that is neither an event nor the response to a pending call, such as a late response. Only extensions can
   * listen to this event: Tessro doesn't.
   */
  message: [frame: unknown]
}

export type GatewayEmitter = EventEmitter<GatewayManagerEvents>
