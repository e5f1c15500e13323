import { messageOf } from "../../core/text-of.ts"
import type { Capability } from "../supervision/capabilities.ts"
import type { GatewayCore } from "./core.ts"

const coreProbeMethod = "system-presence"

function capabilityForMethod(method: string): Capability | undefined {
  if (method === "health") return "brantlixHealth"
  if (method === "status") return "brantlixStatus"
  if (method === "channels.status") return "channels"
  return method.startsWith("doctor.memory.") ? "memory" : undefined
}

/**
 * Whether an error means that calls don't reach the gateway. If the gateway itself returns an error, it is alive, and
 * of the timeouts only that of `coreProbeMethod` counts.
 */
export function isCoreTransportFailure(method: string, error: unknown) {
  const message = messageOf(error)
  if (message.includes("RPC timeout:")) return method === coreProbeMethod
  return ["Gateway not connected", "Gateway stopped", "Failed to send RPC request:"].some(text =>
    message.includes(text),
  )
}

export async function callGateway(core: GatewayCore, method: string, params?: unknown, timeoutMs?: number) {
  const { connection, diagnostics } = core
  const startedAt = Date.now()
  const capability = capabilityForMethod(method)
  const timing = () => ({ checkedAt: Date.now(), durationMs: Date.now() - startedAt })
  try {
    // A gateway that is about to stop would begin a reply and not finish it.
    if (method === "chat.send" && !core.autoRecovery) throw new Error("Gateway not connected")
    const payload = await connection.request(method, params, timeoutMs)
    diagnostics.rpcSucceeded()
    if (method === coreProbeMethod) core.supervision.recordProbe({ ok: true, ...timing() })
    if (capability) core.supervision.recordCapability(capability, { payload, ...timing() })
    return payload
  } catch (error) {
    if (capability) core.supervision.recordCapability(capability, { error, ...timing() })
    if (isCoreTransportFailure(method, error)) {
      core.supervision.recordProbe({ ok: false, ...timing(), error: messageOf(error) })
      diagnostics.rpcFailed(method)
    }
    throw error
  }
}
