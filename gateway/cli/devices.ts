import { parseArgs } from "node:util"
import { currentConfig, loadConfig } from "../config/config.ts"
import { approvePairing } from "../server/pairing.ts"
import { readRuntimeFile } from "../server/runtime-file.ts"

/** Approves a waiting device. Changes the files that the gateway reads, so the gateway need not run. */
export function devices(args: string[]): number {
  const { positionals, values } = parseArgs({
    args,
    allowPositionals: true,
    options: { token: { type: "string" }, timeout: { type: "string" } },
  })
  const [action, requestId] = positionals
  if (action !== "approve" || !requestId) {
    console.error("Usage: brantlix devices approve <request id>")
    return 2
  }
  if (!isGatewayToken(values.token ?? process.env.BRANTLIX_GATEWAY_TOKEN)) {
    console.error("gateway token mismatch")
    return 1
  }
  if (!approvePairing(requestId)) {
    console.error(`No device waits under the request ${requestId}`)
    return 1
  }
  console.log("The device may connect now")
  return 0
}

/** Whether this is the token of the running gateway or of the settings. True if neither exists. */
function isGatewayToken(token: string | undefined) {
  loadConfig()
  const known = [readRuntimeFile()?.token, currentConfig().gateway?.auth?.token].filter(Boolean)
  return known.length === 0 || known.includes(token)
}
