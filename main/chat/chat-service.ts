import type { GatewayStatus } from "../../common/gateway-status.ts"
import type { AcpFailure, AcpPermissionAnswer, AcpSuccess } from "../../common/host/chat.ts"
import type { HostService } from "../../common/host-api.ts"
import type { RuntimeEvent } from "../../common/runtime-event.ts"
import { getMainWindow } from "../core/window/main-window.ts"
import type { GatewayManager } from "../gateway/manager/gateway-manager.ts"
import { acpFailure } from "./acp/results.ts"
import type { ChatParts } from "./chat-parts.ts"
import { composeMediaMessage } from "./compose-message.ts"
import { sendWithMedia } from "./send-with-media.ts"

type PermissionResult = AcpSuccess | AcpFailure

/** Reacts to the gateway's events and to the user's answers to questions. Implements only the methods that it needs. */
interface ChatListener {
  recordGatewayStatus?(status: GatewayStatus): void
  recordRuntimeEvent?(event: RuntimeEvent): void
  recordNotification?(notification: { method: string; params?: unknown }): void
  /** Returns null if the question is another listener's. */
  respondPermission?(answer: AcpPermissionAnswer): PermissionResult | null | Promise<PermissionResult | null>
  dispose?(): void
}

interface ChatServiceParts {
  gatewayManager: GatewayManager
  chat: ChatParts
}

export function createChatHostService({
  gatewayManager: gateway,
  chat,
}: ChatServiceParts): HostService<"chat"> {
  const { recovery, runtime, skillApprovals } = chat
  // Events and answers reach the listeners in this order. An answer stops at the one whose question it was.
  const listeners: ChatListener[] = [recovery, skillApprovals, runtime]
  followGateway(gateway, listeners)
  return {
    sendWithMedia: payload => sendWithMedia({ gateway, composeMediaMessage }, payload),
    async loadAcpSession(request) {
      const result = await runtime.loadSession(request)
      // The page learns the generation from the response, so questions come after it.
      if (request?.replay) setImmediate(() => skillApprovals.repeatQuestions(request.sessionKey))
      return result
    },
    sendAcpPrompt: runtime.sendPrompt,
    cancelAcpSession: runtime.cancelSession,
    async respondAcpPermission(answer) {
      for (const listener of listeners) {
        const result = await listener.respondPermission?.(answer)
        if (result) return result
      }
      return acpFailure("Unknown ACP permission request")
    },
  }
}

/**
 * Forwards the gateway's events until the window is closed for good. A page that is only reloaded finds its runs as
 * they were.
 */
function followGateway(gateway: GatewayManager, listeners: ChatListener[]): void {
  const status = (value: GatewayStatus) => {
    for (const listener of listeners) listener.recordGatewayStatus?.(value)
  }
  const runtimeEvent = (value: RuntimeEvent) => {
    for (const listener of listeners) listener.recordRuntimeEvent?.(value)
  }
  const notification = (value: { method: string; params?: unknown }) => {
    for (const listener of listeners) listener.recordNotification?.(value)
  }
  gateway.on("status", status)
  gateway.on("chat:runtime-event", runtimeEvent)
  gateway.on("notification", notification)
  getMainWindow()?.once("closed", () => {
    gateway.off("status", status)
    gateway.off("chat:runtime-event", runtimeEvent)
    gateway.off("notification", notification)
    for (const listener of listeners) listener.dispose?.()
  })
}
