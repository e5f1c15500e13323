import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount, ProviderKeyInfo } from "../../../common/provider-account.ts"
import { getProvidersSnapshot } from "../gateway-files/active-providers.ts"
import { getApiKeyFromAuthProfiles } from "../gateway-files/auth-profiles.ts"
import { getApiKey, hasApiKey } from "./provider-secrets.ts"

/** Masks a key. Stored keys reach the page only in this form. */
export function maskKey(key: string | null | undefined): string | null {
  if (!key) return null
  if (key.length <= 12) return "*".repeat(key.length)
  return key.slice(0, 4) + "*".repeat(key.length - 8) + key.slice(-4)
}

/** Shown for a stored key that can't be decrypted. */
const unreadable = "*".repeat(12)

export function storedKeyInfo(id: string): ProviderKeyInfo {
  return { hasKey: hasApiKey(id), keyMasked: hasApiKey(id) ? (maskKey(getApiKey(id)) ?? unreadable) : null }
}

/**
 * Finds a key in the agents' credentials, the store, or the environment variable that the gateway's configuration
 * names.
 */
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
