import { isIP } from "node:net"
import { logger } from "../../core/logger.ts"
import { messageOf, stringOrEmpty, trimmedText } from "../../core/text-of.ts"
import { approvePairingRequest } from "./approve-pairing.ts"
import { listDevicePairings, type PairingGateway, type PairingRequest } from "./pairing-requests.ts"

const localClients = new Set(["brantlix-control-ui", "gateway-client", "cli"])

/**
 * Whether a request comes from one of the application's own clients on this machine. Any client can use one of their
 * names, so the user has to approve those from other machines.
 */
export function isAutoApprovedClient(request: PairingRequest) {
  const address = stringOrEmpty(request.remoteAddress)
    .trim()
    .replace(/^::ffff:/, "")
  const isRemote = isIP(address) !== 0 && address !== "::1" && !address.startsWith("127.")
  return localClients.has(trimmedText(request.clientId) ?? "") && !isRemote
}

/**
 * Approves the application's own clients, so that the user doesn't have to. Returns the ids of the approved requests.
 */
export async function autoApproveLocalDevices(
  gateway: PairingGateway,
  { approvedRequestIds = new Set<string>() } = {},
): Promise<string[]> {
  const approved: string[] = []
  for (const request of await listDevicePairings(gateway)) {
    const { requestId } = request
    if (!isAutoApprovedClient(request) || approvedRequestIds.has(requestId)) continue
    try {
      if (!(await approvePairingRequest(gateway, requestId))) continue
      approvedRequestIds.add(requestId)
      approved.push(requestId)
      const client = trimmedText(request.clientId)
      const mode = trimmedText(request.clientMode) ?? "unknown"
      logger.info(
        `[device-auto-approve] Auto-approved local device request (requestId=${requestId}, clientId=${client}, mode=${mode})`,
      )
    } catch (error) {
      logger.warn(`[device-auto-approve] Failed to auto-approve request ${requestId}: ${messageOf(error)}`)
    }
  }
  return approved
}
