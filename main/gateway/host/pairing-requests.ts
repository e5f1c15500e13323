import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { logger } from "../../core/logger.ts"
import { isPlainObject } from "../../core/plain-object.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixHome } from "../config/paths.ts"
import type { GatewayManager } from "../manager/gateway-manager.ts"

export type PairingGateway = Pick<GatewayManager, "isConnected" | "rpc">
export type PairingRequest = Record<string, unknown>

export const trimmedOrEmpty = (value: unknown) => (typeof value === "string" ? value.trim() : "")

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
    const id = isPlainObject(request) && trimmedOrEmpty(request.requestId)
    if (id) requests.set(id, request as PairingRequest)
  }
  return [...requests.values()]
}
