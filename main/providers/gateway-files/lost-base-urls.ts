import { runtimeProviderKey } from "../../../common/model-refs.ts"
import { fieldsOf, type JsonObject } from "../../../common/plain-object.ts"
import { readGatewayConfigRaw, updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { listProviderAccountRecords } from "../accounts/account-records.ts"
import { providerEntries } from "./provider-entry.ts"

/** Nothing can listen on port 0. By it, the gateway recognises that the provider's own URL is missing. */
const lostUrlOrigin = "http://127.0.0.1:0"

/**
 * Marks the providers whose own URL is lost. A custom provider's is stored only in its account, and the gateway has a
 * URL of the model-request proxy. Without the account, for example if the application's settings were deleted, that URL
 * leads to an earlier run of the proxy.
 */
export async function markLostBaseUrls(): Promise<void> {
  const accounts = listProviderAccountRecords().filter(({ baseUrl }) => baseUrl)
  const known = new Set(accounts.map(runtimeProviderKey))
  const mark = (config: JsonObject) => {
    let hasMarked = false
    for (const [key, entry] of Object.entries(providerEntries(config))) {
      const baseUrl = lostUrlOrigin + pathOf(key)
      if (known.has(key) || !leadsToProxy(key, entry) || fieldsOf(entry).baseUrl === baseUrl) continue
      fieldsOf(entry).baseUrl = baseUrl
      hasMarked = true
    }
    return hasMarked
  }
  if (mark(await readGatewayConfigRaw())) await updateGatewayConfigRaw(mark)
}

/**
 * Whether an entry's URL leads to the model-request proxy, in this run or an earlier one. A server of the user's own
 * may have a URL like that, so the rest has to look written by the application, too: a display name, a key (without
 * one, nothing is routed through the proxy), and a generated id or else the timeout that all other entries get.
 */
export function leadsToProxy(key: string, entry: unknown): boolean {
  const { baseUrl, name, apiKey, request } = fieldsOf(entry)
  if (!name || !apiKey) return false
  const address = /^http:\/\/127\.0\.0\.1:\d+(\/.*)$/.exec(String(baseUrl))
  const isMadeUp = /^custom-[^-]{8}$/.test(key)
  return address?.[1] === pathOf(key) && (isMadeUp || "timeoutSeconds" in fieldsOf(request))
}

const pathOf = (key: string) => `/providers/${encodeURIComponent(key)}`
