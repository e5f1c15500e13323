import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { trimmedText } from "../../core/text-of.ts"
import type { GatewayManager } from "../manager/gateway-manager.ts"
import type { ChatHistoryLimiter } from "./chat-history-limiter.ts"
import { buildControlUiUrl } from "./control-ui-url.ts"
import { startPairingWatcher } from "./pairing-watcher.ts"

function checkRpcTimeout(value: unknown): number | undefined {
  if (value === undefined) return undefined
  if (typeof value === "number" && Number.isFinite(value) && value > 0) return value
  throw new Error("Invalid gateway RPC timeout")
}

interface GatewayServiceParts {
  gatewayManager: GatewayManager
  chatHistoryLimiter: ChatHistoryLimiter
}

export function createGatewayHostService(parts: GatewayServiceParts): HostService<"gateway"> {
  const { gatewayManager: gateway, chatHistoryLimiter } = parts
  return {
    status: () => gateway.getStatus(),
    async start() {
      await gateway.start()
      return { success: true }
    },
    async stop() {
      await gateway.stop()
      return { success: true }
    },
    async restart(payload) {
      await gateway.restart(trimmedText(fieldsOf(payload).reason) ?? "host_api_gateway_restart")
      return { success: true }
    },
    health: payload => gateway.checkHealth({ probe: fieldsOf(payload).probe === true }),
    async controlUi(payload) {
      const { port } = gateway.getStatus()
      const token = await getSetting("gatewayToken")
      const view = fieldsOf(payload).view === "dreams" ? "dreams" : undefined
      startPairingWatcher(gateway)
      return { success: true, url: buildControlUiUrl(port, token, { view }), token, port }
    },
    async rpc(payload) {
      const { method, params, timeoutMs } = fieldsOf(payload)
      const name = trimmedText(method)
      if (!name) throw new Error("Invalid gateway RPC method")
      // Limits only `chat.history`, and passes on all other calls.
      return chatHistoryLimiter.run(name, params, checkRpcTimeout(timeoutMs), (...call) =>
        gateway.rpc(...call),
      )
    },
  }
}
