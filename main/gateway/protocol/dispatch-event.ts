import { isPlainObject } from "../../../common/plain-object.ts"
import type { RuntimeEvent } from "../../../common/runtime-event.ts"
import { logger } from "../../core/logger.ts"
import { parseChatAdmission } from "./chat-admission.ts"
import { buildCronResult } from "./cron-result.ts"
import type { LegacyNotification } from "./frames.ts"
import type { GatewayEmitter } from "./manager-events.ts"
import { normalizeAgentEvent } from "./normalize-agent-event.ts"

export function emitRuntimeEvent(manager: GatewayEmitter, event: RuntimeEvent) {
  manager.emit("chat:runtime-event", event)
  const cronResult = buildCronResult(event)
  if (cronResult) manager.emit("chat:cron-result", cronResult)
}

function emitAgentEvent(manager: GatewayEmitter, payload: unknown) {
  const event = normalizeAgentEvent(payload)
  if (event) emitRuntimeEvent(manager, event)
}

function emitAdmission(manager: GatewayEmitter, payload: unknown) {
  const admission = parseChatAdmission(payload)
  if (admission) manager.emit("chat:admission", admission)
}

export function dispatchGatewayEvent(manager: GatewayEmitter, name: string, payload: unknown) {
  switch (name) {
    case "tick":
      return
    case "chat":
      manager.emit("chat:message", { message: payload })
      return
    case "channel.status":
    case "channel.status_changed":
      manager.emit("channel:status", payload)
      return
    case "gateway.ready":
    case "ready":
      manager.emit("gateway:ready", payload)
      return
    case "health":
      manager.emit("gateway:health", payload)
      return
    case "presence":
      manager.emit("gateway:presence", payload)
      return
    case "chat.admission":
      emitAdmission(manager, payload)
      break
    case "agent":
      emitAgentEvent(manager, payload)
      break
  }
  manager.emit("notification", { method: name, params: payload })
}

const legacyChannelStatus = "channel.status_changed"
const legacyMessage = "message.received"
const legacyError = "error"

export function dispatchGatewayNotification(manager: GatewayEmitter, notification: LegacyNotification) {
  const { method, params } = notification
  manager.emit("notification", notification)
  if (method === "agent") emitAgentEvent(manager, params)
  if (method === "chat.admission") emitAdmission(manager, params)
  switch (method) {
    case legacyChannelStatus:
      manager.emit("channel:status", params)
      return
    case legacyMessage:
      manager.emit("chat:message", params)
      return
    case legacyError: {
      const message = isPlainObject(params) && typeof params.message === "string" ? params.message : ""
      manager.emit("error", new Error(message || "Gateway error"))
      return
    }
    default:
      logger.debug(`Unknown Gateway notification: ${method}`)
  }
}
