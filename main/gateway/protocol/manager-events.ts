import type { EventEmitter } from "node:events"
import type { ChatAdmission } from "../../../common/chat-admission.ts"
import type { CronResult } from "../../../common/cron-result.ts"
import type { GatewayStatus } from "../../../common/gateway-status.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"

/** What the gateway manager tells the rest of the application. */
export interface GatewayManagerEvents {
  status: [status: GatewayStatus]
  error: [error: Error]
  /** The exit code of the gateway that the application started; null when a signal ended it. */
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
  /** A frame that nobody waited for. */
  message: [frame: unknown]
}

export type GatewayEmitter = EventEmitter<GatewayManagerEvents>
