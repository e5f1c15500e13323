import { setTimeout as sleep } from "node:timers/promises"
import { textOf } from "../../core/text-of.ts"
import { autoApproveLocalDevices } from "../../gateway/host/auto-approve.ts"
import type { PairingGateway } from "../../gateway/host/pairing-requests.ts"
import { acpLog } from "./log.ts"
import type { AcpState } from "./state.ts"

const deadlineMs = 30_000
const intervalMs = 100
const answerTimeoutMs = 10_000

/** The status alone is not enough: while the gateway is being stopped, it still says that it runs. */
export function isGatewayReady({ gateway }: Pick<AcpState, "gateway">): boolean {
  return gateway.isConnected() && gateway.getStatus().gatewayReady === true
}

/** Asks it, since its end may not have come to our ears. One that is busy is there. */
export async function isGatewayThere(gateway: AcpState["gateway"]): Promise<boolean> {
  const isSettled = () => true
  const answer = gateway.rpc("system-presence", {}, answerTimeoutMs).then(isSettled, isSettled)
  // A call that the gateway's end cuts off settles only with its time-out.
  while (gateway.isConnected() && !(await Promise.race([answer, sleep(intervalMs)]))) {}
  return gateway.isConnected()
}

/** When only the agent's process died, no change of the gateway's status follows that would start the recovery. */
export function startRecovery(acp: AcpState): void {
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

/** The agent's process is a client of the gateway and has to be admitted like any other. Never fails. */
export async function approveLocalDeviceRequests(gateway: PairingGateway): Promise<void> {
  try {
    await autoApproveLocalDevices(gateway)
  } catch (error) {
    acpLog.debug(`Local device auto-approve skipped: ${textOf(error)}`)
  }
}
