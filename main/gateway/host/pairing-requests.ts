import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { messageOf, trimmedText } from "../../core/text-of.ts"
import { getBrantlixHome } from "../config/paths.ts"
import type { GatewayManager } from "../manager/gateway-manager.ts"

export type PairingGateway = Pick<GatewayManager, "isConnected" | "rpc">
export interface PairingRequest extends JsonObject {
  requestId: string
}

async function readPendingPairingFile(): Promise<unknown[]> {
  try {
    const path = join(getBrantlixHome(), "devices", "pending.json")
    const stored: unknown = JSON.parse(await readFile(path, "utf8"))
    return isPlainObject(stored) ? Object.values(stored) : []
  } catch {
    return []
  }
}

/** Returns undefined if the gateway isn't connected, or the call fails. */
async function fetchPairingRequests(gateway: PairingGateway): Promise<unknown[] | undefined> {
  if (!gateway.isConnected()) return undefined
  try {
    const response = await gateway.rpc("device.pair.list", {}, 10_000)
    return isPlainObject(response) && Array.isArray(response.pending) ? response.pending : []
  } catch (error) {
    logger.debug(`[control-ui] device.pair.list RPC failed, using local pending file: ${messageOf(error)}`)
    return undefined
  }
}

/**
 * Returns the devices that wait for approval. The gateway's file also has expired requests, so it is read only if the
 * gateway can't be asked.
 */
export async function listDevicePairings(gateway: PairingGateway): Promise<PairingRequest[]> {
  const requests = new Map<string, PairingRequest>()
  for (const request of (await fetchPairingRequests(gateway)) ?? (await readPendingPairingFile())) {
    const requestId = trimmedText(fieldsOf(request).requestId)
    if (requestId) requests.set(requestId, { ...fieldsOf(request), requestId })
  }
  return [...requests.values()]
}
