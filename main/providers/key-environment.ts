import type { EnvironmentPart } from "../gateway/launch/types.ts"
import { getPlatformApiKey } from "../lumarix/key-store.ts"
import { getDefaultProviderAccountId, getProviderAccount } from "./accounts/records.ts"
import { getApiKey } from "./accounts/secrets.ts"
import { getProviderEnvVar, listProviderEnvVars } from "./registry.ts"

/** The stored keys in the variables in which the gateway looks for them. */
export function buildProviderKeyEnv(): EnvironmentPart {
  const env: NodeJS.ProcessEnv = {}
  let providerKeyCount = 0
  const add = (variable: string | undefined, key: string | null | undefined) => {
    if (!variable || !key) return
    env[variable] = key
    providerKeyCount++
  }

  const defaultId = getDefaultProviderAccountId()
  const account = defaultId && getProviderAccount(defaultId)
  if (account) add(getProviderEnvVar(account.vendorId), getApiKey(account.id))
  for (const id of listProviderEnvVars()) add(getProviderEnvVar(id), getApiKey(id))
  add("LUMARIX_API_KEY", getPlatformApiKey()?.trim())
  return { env, providerKeyCount }
}
