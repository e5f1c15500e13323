import { existsSync } from "node:fs"
import { parseArgs } from "node:util"
import { currentConfig, lastGoodFile, loadConfig } from "../config/config.ts"
import { findRefusedKeys } from "../config/refused-keys.ts"
import { features } from "../features/index.ts"
import { addFeatures } from "../features/registry.ts"
import { setGlobalProxy } from "../network/global-proxy.ts"
import { runServer } from "../server/server.ts"

/** Runs the gateway until it is told to stop. Returns the exit code. */
export async function gateway(args: string[]): Promise<number> {
  const options = readOptions(args)
  const { raw, fault } = loadConfig()
  if (fault) {
    const instead = existsSync(lastGoodFile()) ? "Using the last good settings" : "Starting without settings"
    console.error(`${fault}. ${instead}.`)
  }
  // The last good copy isn't checked, since the user couldn't correct it.
  const refused = fault ? [] : findRefusedKeys(raw)
  for (const key of refused) console.error(`Config invalid: unrecognized key "${key.join(".")}"`)
  if (refused.length) return 1

  const token = options.token || process.env.BRANTLIX_GATEWAY_TOKEN || currentConfig().gateway?.auth?.token
  if (!token) {
    console.error(
      "No gateway token: give --token, BRANTLIX_GATEWAY_TOKEN or gateway.auth.token in the settings",
    )
    return 1
  }
  await setGlobalProxy()
  addFeatures(features)
  return runServer(options.port, token)
}

function readOptions(args: string[]) {
  const { values } = parseArgs({
    args,
    options: {
      port: { type: "string", default: "18789" },
      token: { type: "string" },
      "allow-unconfigured": { type: "boolean" },
    },
  })
  const port = Number(values.port)
  if (!/^\d+$/.test(values.port) || port > 65535) throw new Error(`Not a port: ${values.port}`)
  return { port, token: values.token }
}
