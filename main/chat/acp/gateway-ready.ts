import { setTimeout as sleep } from "node:timers/promises"
import { textOf } from "../../core/text-of.ts"
import { autoApproveLocalDevices } from "../../gateway/host/auto-approve.ts"
import type { PairingGateway } from "../../gateway/host/pairing-requests.ts"
import { acpLog } from "./log.ts"
import type { AcpState } from "./state.ts"

const deadlineMs = 30_000
const intervalMs = 100
const answerTimeoutMs = 10_000

/**
 * Whether the gateway can be used. Its status alone isn't enough: while the gateway is being stopped, that still says
 * "running".
 */
export function isGatewayReady({ gateway }: Pick<AcpState, "gateway">): boolean {
  return gateway.isConnected() && gateway.getStatus().gatewayReady === true
}

/**
 * Whether the gateway still exists. Calls it, since its end may not have been noticed yet. If the call fails but the
 * connection stays, the gateway is only busy.
 */
export async function isGatewayAlive(gateway: AcpState["gateway"]): Promise<boolean> {
  const isSettled = () => true
  const answer = gateway.rpc("system-presence", {}, answerTimeoutMs).then(isSettled, isSettled)
  // A call that the gateway's end interrupts would only settle at its timeout.
  while (gateway.isConnected() && !(await Promise.race([answer, sleep(intervalMs)]))) {}
  return gateway.isConnected()
}

/**
 * Starts pending recoveries if the gateway is ready. To be called when only the agent's process has ended: no change of
 * the gateway's status will start them.
 */
export function startPendingRecoveries(acp: AcpState): void {
  if (isGatewayReady(acp)) acp.recovery.recordGatewayStatus(acp.gateway.getStatus())
}

export async function waitForGatewayReady(acp: AcpState, assertWanted?: () => void): Promise<void> {
  const deadline = Date.now() + deadlineMs
  while (!isGatewayReady(acp)) {
    assertWanted?.()
    if (Date.now() >= deadline) throw new Error("Gateway did not become ready before ACP startup")
    await sleep(intervalMs)
  }
}

/**
 * Approves pending devices of this machine: the agent's process is a client of the gateway, and needs approval like any
 * other. Never rejects.
 */
export async function approveLocalDeviceRequests(gateway: PairingGateway): Promise<void> {
  try {
    await autoApproveLocalDevices(gateway)
  } catch (error) {
    acpLog.debug(`Local device auto-approve skipped: ${textOf(error)}`)
  }
}
