import { runtimeProviderKey } from "../../../common/model-refs.ts"
import { fieldsOf, type JsonObject } from "../../core/plain-object.ts"
import { readGatewayConfigRaw, updateGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { listProviderAccountRecords } from "../accounts/records.ts"
import { providerEntries } from "./provider-entry.ts"

/** Nobody can listen there. The gateway knows by this port that the provider's own address is missing. */
const nowhere = "http://127.0.0.1:0"

/**
 * Where a custom provider really is stands in its account; the gateway only has the address of the model-request proxy.
 * Without the account, as when the application's settings were deleted, that leads to an earlier run of the proxy.
 */
export async function markLostAddresses(): Promise<void> {
  const accounts = listProviderAccountRecords().filter(({ baseUrl }) => baseUrl)
  const known = new Set(accounts.map(runtimeProviderKey))
  const mark = (config: JsonObject) => {
    let hasMarked = false
    for (const [key, entry] of Object.entries(providerEntries(config))) {
      const baseUrl = nowhere + pathOf(key)
      if (known.has(key) || !leadsToProxy(key, entry) || fieldsOf(entry).baseUrl === baseUrl) continue
      fieldsOf(entry).baseUrl = baseUrl
      hasMarked = true
    }
    return hasMarked
  }
  if (mark(await readGatewayConfigRaw())) await updateGatewayConfigRaw(mark)
}

/**
 * Whether an entry has the address of the proxy, of this run or an earlier one. A server of the user's own may have one
 * like it. So the rest has to be the application's work too: a name for the provider, its key, without which no way leads
 * through the proxy, and a made-up id or the limit of time that it gives to all others.
 */
export function leadsToProxy(key: string, entry: unknown): boolean {
  const { baseUrl, name, apiKey, request } = fieldsOf(entry)
  if (!name || !apiKey) return false
  const address = /^http:\/\/127\.0\.0\.1:\d+(\/.*)$/.exec(String(baseUrl))
  const isMadeUp = /^custom-[^-]{8}$/.test(key)
  return address?.[1] === pathOf(key) && (isMadeUp || "timeoutSeconds" in fieldsOf(request))
}

const pathOf = (key: string) => `/providers/${encodeURIComponent(key)}`
