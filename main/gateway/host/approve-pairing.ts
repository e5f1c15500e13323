import { existsSync } from "node:fs"
import { logger } from "../../core/logger.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { messageOf } from "../../core/text-of.ts"
import { getBrantlixEntryScript } from "../config/paths.ts"
import { startGatewayCommand } from "../process/gateway-command.ts"
import type { PairingGateway } from "./pairing-requests.ts"

const commandTimeoutMs = 20_000

/** Approves a device with the gateway's command line, which also works while the gateway itself doesn't respond. */
export async function approveDevicePairing(requestId: string): Promise<boolean> {
  if (!existsSync(getBrantlixEntryScript())) {
    logger.warn("[control-ui] Cannot run devices approve: Brantlix entry missing")
    return false
  }
  const child = await startGatewayCommand(
    ["devices", "approve", requestId, "--timeout", String(commandTimeoutMs)],
    // The token is in the environment, since every user of the machine can read the arguments.
    { BRANTLIX_EMBEDDED_IN: "Tessro", BRANTLIX_GATEWAY_TOKEN: await getSetting("gatewayToken") },
  )
  child.stdout?.resume()
  child.stderr?.resume()
  return new Promise(resolve => {
    const resolveWith = (approved: boolean) => {
      clearTimeout(timer)
      resolve(approved)
    }
    const timer = setTimeout(() => {
      logger.warn(`[control-ui] devices approve timed out for ${requestId}`)
      child.kill()
      resolveWith(false)
    }, commandTimeoutMs + 5000)
    child.once("exit", code => resolveWith(code === 0))
    child.once("error", error => {
      logger.warn(`[control-ui] devices approve spawn failed: ${messageOf(error)}`)
      resolveWith(false)
    })
  })
}

export async function approvePairingRequest(gateway: PairingGateway, requestId: string): Promise<boolean> {
  if (gateway.isConnected()) {
    try {
      await gateway.rpc("device.pair.approve", { requestId }, 15_000)
      return true
    } catch (error) {
      logger.debug(
        `[control-ui] device.pair.approve RPC failed for ${requestId}, trying CLI fallback: ${messageOf(error)}`,
      )
    }
  }
  return approveDevicePairing(requestId)
}
