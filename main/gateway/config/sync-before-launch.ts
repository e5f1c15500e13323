import { defaultGatewayPort } from "../../../common/gateway-status.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { getSetting } from "../../core/settings/settings-store.ts"
import { pinEmbeddedAgentRuntime } from "./agent-runtime.ts"
import { applyEach } from "./apply-each.ts"
import { allowChannelPlugins } from "./channel-plugins.ts"
import { updateGatewayConfigRaw } from "./gateway-config.ts"
import { fillAt, listAt, setAt, valueAt } from "./object-path.ts"
import { runtimeDefaults } from "./runtime-defaults.ts"
import { ensureWebFetchSsrfDefaults, ensureWebSearchDefaults } from "./web-defaults.ts"

/**
 * Writes the token and defaults into the gateway's configuration, before each launch. Many of them are for other
 * versions of the gateway: the shipped one only reads the keys in `gateway/config/schema.ts`.
 */
export async function syncGatewayRuntimeDefaults(token: string): Promise<void> {
  const port = (await getSetting("gatewayPort")) || defaultGatewayPort
  await updateGatewayConfigRaw(config =>
    applyEach(config, [
      () => requireToken(config, token),
      () => allowPages(config, port),
      applyBrowserDefaults,
      ensureWebFetchSsrfDefaults,
      ensureWebSearchDefaults,
      pinRuntimes,
      ...runtimeDefaults,
      allowChannelPlugins,
    ]),
  )
  console.log(
    "Synced gateway token, browser config, web_fetch SSRF policy, Run concurrency and heartbeat defaults, " +
      "stalled-run recovery, and session idle to brantlix.json",
  )
}

function requireToken(config: JsonObject, token: string): void {
  setAt(config, "gateway.auth.mode", "token")
  setAt(config, "gateway.auth.token", token)
  if (!valueAt(config, "gateway.mode")) setAt(config, "gateway.mode", "local")
}

function allowPages(config: JsonObject, port: number): void {
  const path = "gateway.controlUi.allowedOrigins"
  const origins = listAt(config, path).filter(origin => typeof origin === "string")
  const own = ["file://", `http://127.0.0.1:${port}`, `http://localhost:${port}`]
  setAt(config, path, [...new Set([...origins, ...own])])
}

function pinRuntimes(config: JsonObject): void {
  const pinned = pinEmbeddedAgentRuntime(config).join(", ")
  if (pinned) {
    console.log(`[batch-sync] Pinned embedded agent runtime for models.providers entries: ${pinned}`)
  }
}

/** For other versions of the gateway: the shipped one has no browser tool. */
function applyBrowserDefaults(config: JsonObject): void {
  fillAt(config, "browser.enabled", true)
  fillAt(config, "browser.defaultProfile", "brantlix")
  const policy = valueAt(config, "browser.ssrfPolicy") ?? {}
  if (!isPlainObject(policy)) return
  setAt(config, "browser.ssrfPolicy", { dangerouslyAllowPrivateNetwork: true, ...policy })
}
