import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount, ProviderKeyInfo } from "../../../common/provider-account.ts"
import { getProvidersSnapshot } from "../gateway-files/active-providers.ts"
import { getApiKeyFromAuthProfiles } from "../gateway-files/auth-profiles.ts"
import { getApiKey, hasApiKey } from "./secrets.ts"

/** The only form in which a key leaves the main process. */
export function maskKey(key: string | null | undefined): string | null {
  if (!key) return null
  if (key.length <= 12) return "*".repeat(key.length)
  return key.slice(0, 4) + "*".repeat(key.length - 8) + key.slice(-4)
}

/** For a key that is stored and can't be read. */
const unreadable = "*".repeat(12)

export function storedKeyInfo(id: string): ProviderKeyInfo {
  return { hasKey: hasApiKey(id), keyMasked: hasApiKey(id) ? (maskKey(getApiKey(id)) ?? unreadable) : null }
}

/** A key counts wherever the gateway finds it. */
export async function keyInfoOf(account: ProviderAccount): Promise<ProviderKeyInfo> {
  const runtimeKey = runtimeProviderKey(account)
  const known = (await getApiKeyFromAuthProfiles(runtimeKey)) ?? getApiKey(account.id)
  if (known) return { hasKey: true, keyMasked: maskKey(known) }
  const stored = [account.id, runtimeKey].map(storedKeyInfo).find(({ hasKey }) => hasKey)
  if (stored) return stored
  const named = (await getProvidersSnapshot()).providers[runtimeKey]?.apiKey
  const keyMasked = maskKey(typeof named === "string" ? process.env[named] : null)
  return { hasKey: keyMasked !== null, keyMasked }
}
