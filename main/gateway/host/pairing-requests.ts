import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { logger } from "../../core/logger.ts"
import { isPlainObject } from "../../core/plain-object.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixHome } from "../config/paths.ts"
import type { GatewayManager } from "../manager/gateway-manager.ts"

export type PairingGateway = Pick<GatewayManager, "isConnected" | "rpc">
export type PairingRequest = Record<string, unknown>

export const trimmedText = (value: unknown) => (typeof value === "string" ? value.trim() : "")

async function readPendingPairingFile(): Promise<unknown[]> {
  try {
    const path = join(getBrantlixHome(), "devices", "pending.json")
    const stored: unknown = JSON.parse(await readFile(path, "utf8"))
    return isPlainObject(stored) ? Object.values(stored) : []
  } catch {
    return []
  }
}

async function askGateway(gateway: PairingGateway): Promise<unknown[]> {
  if (!gateway.isConnected()) return []
  try {
    const answer = await gateway.rpc("device.pair.list", {}, 10_000)
    return isPlainObject(answer) && Array.isArray(answer.pending) ? answer.pending : []
  } catch (error) {
    logger.debug(`[control-ui] device.pair.list RPC failed, using local pending file: ${messageOf(error)}`)
    return []
  }
}

/** Devices that wait to be admitted, as the gateway knows them or, without it, as its file has them. */
export async function listDevicePairings(gateway: PairingGateway): Promise<PairingRequest[]> {
  const requests = new Map<string, PairingRequest>()
  for (const request of [...(await readPendingPairingFile()), ...(await askGateway(gateway))]) {
    const id = isPlainObject(request) && trimmedText(request.requestId)
    if (id) requests.set(id, request as PairingRequest)
  }
  return [...requests.values()]
}
