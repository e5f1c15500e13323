import { setTimeout as sleep } from "node:timers/promises"
import { textOf } from "../../core/text-of.ts"
import { autoApproveLocalDevices } from "../../gateway/host/auto-approve.ts"
import type { PairingGateway } from "../../gateway/host/pairing-requests.ts"
import { acpLog } from "./acp-log.ts"
import type { AcpState } from "./acp-state.ts"

const readyTimeoutMs = 30_000
const pollIntervalMs = 100
const responseTimeoutMs = 10_000

/**
 * Whether the gateway is connected, and its status says that it has loaded everything. An undefined `gatewayReady`
 * counts as false. The status alone isn't enough, since it still says "running" while the gateway is being stopped.
 */
export function canUseGateway({ gateway }: Pick<AcpState, "gateway">): boolean {
  return gateway.isConnected() && gateway.getStatus().gatewayReady === true
}

/**
 * Whether the gateway still exists. Calls it, since its end may not have been noticed yet. If the call fails but the
 * connection stays, the gateway is only busy.
 */
export async function isGatewayAlive(gateway: AcpState["gateway"]): Promise<boolean> {
  const isSettled = () => true
  const response = gateway.rpc("system-presence", {}, responseTimeoutMs).then(isSettled, isSettled)
  // A call that the gateway's end interrupts would only settle at its timeout, so the connection is polled meanwhile.
  while (gateway.isConnected()) {
    const hasSettled = await Promise.race([response, sleep(pollIntervalMs, false)])
    if (hasSettled) break
  }
  return gateway.isConnected()
}

/**
 * Starts pending recoveries if the gateway is ready. To be called when only the agent's process has ended: no change of
 * the gateway's status will start them.
 */
export function startPendingRecoveries(acp: AcpState): void {
  if (canUseGateway(acp)) acp.recovery.recordGatewayStatus(acp.gateway.getStatus())
}

/**
 * Waits until the gateway can be used, and throws after 30 seconds. `assertWanted` can end the wait by throwing. The
 * function of this name in `main/gateway/` only waits until a new process accepts connections.
 */
export async function waitForGatewayReady(acp: AcpState, assertWanted?: () => void): Promise<void> {
  const deadline = Date.now() + readyTimeoutMs
  while (!canUseGateway(acp)) {
    assertWanted?.()
    if (Date.now() >= deadline) throw new Error("Gateway did not become ready before ACP startup")
    await sleep(pollIntervalMs)
  }
}

/**
 * Approves the application's own devices that wait for pairing, since the agent's process is one of them. Never
 * rejects.
 */
export async function approveLocalDeviceRequests(gateway: PairingGateway): Promise<void> {
  try {
    await autoApproveLocalDevices(gateway)
  } catch (error) {
    acpLog.debug(`Local device auto-approve skipped: ${textOf(error)}`)
  }
}
