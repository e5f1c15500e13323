import { defaultGatewayPort } from "../../../common/gateway-status.ts"
import { isPlainObject, type JsonObject } from "../../core/plain-object.ts"
import { getSetting } from "../../core/settings-store.ts"
import { pinEmbeddedAgentRuntime } from "./agent-runtime.ts"
import { updateGatewayConfigRaw } from "./gateway-config.ts"
import { fillAt, listAt, setAt, valueAt } from "./object-path.ts"
import { applyRuntimeDefaults } from "./runtime-defaults.ts"
import { ensureWebFetchSsrfDefaults, ensureWebSearchDefaults } from "./web-defaults.ts"

/** Writes the token and the defaults that the application relies on, before each launch. */
export async function syncGatewayRuntimeDefaults(token: string): Promise<void> {
  const port = (await getSetting("gatewayPort")) || defaultGatewayPort
  await updateGatewayConfigRaw(config => {
    applyAccess(config, token, port)
    applyBrowserDefaults(config)
    ensureWebFetchSsrfDefaults(config)
    ensureWebSearchDefaults(config)
    const pinned = pinEmbeddedAgentRuntime(config)
    if (pinned.length > 0) {
      console.log(
        `[batch-sync] Pinned embedded agent runtime for models.providers entries: ${pinned.join(", ")}`,
      )
    }
    applyRuntimeDefaults(config)
  })
  console.log(
    "Synced gateway token, browser config, web_fetch SSRF policy, Run concurrency and heartbeat defaults, " +
      "stalled-run recovery, and session idle to brantlix.json",
  )
}

function applyAccess(config: JsonObject, token: string, port: number): void {
  setAt(config, "gateway.auth.mode", "token")
  setAt(config, "gateway.auth.token", token)
  if (!valueAt(config, "gateway.mode")) setAt(config, "gateway.mode", "local")
  const origins = listAt(config, "gateway.controlUi.allowedOrigins").filter(
    origin => typeof origin === "string",
  )
  setAt(config, "gateway.controlUi.allowedOrigins", [
    ...new Set([...origins, "file://", `http://127.0.0.1:${port}`, `http://localhost:${port}`]),
  ])
}

function applyBrowserDefaults(config: JsonObject): void {
  fillAt(config, "browser.enabled", true)
  fillAt(config, "browser.defaultProfile", "brantlix")
  const policy = valueAt(config, "browser.ssrfPolicy") ?? {}
  if (!isPlainObject(policy)) return
  setAt(config, "browser.ssrfPolicy", { dangerouslyAllowPrivateNetwork: true, ...policy })
}
