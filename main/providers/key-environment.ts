import { logger } from "../core/logger.ts"
import type { EnvironmentPart } from "../gateway/launch/types.ts"
import { getPlatformApiKey } from "../lumarix/key-store.ts"
import { getDefaultProviderAccountId, getProviderAccount } from "./accounts/account-records.ts"
import { getApiKey } from "./accounts/provider-secrets.ts"
import { managedNamesVariable, platformKeyVariable, userEnvironment } from "./user-environment.ts"
import { getProviderEnvVar, listProviderEnvVars } from "./vendors.ts"

/**
 * Returns the stored keys in the environment variables that the gateway reads. The gateway's files contain them, too.
 */
export function buildProviderKeyEnv(): EnvironmentPart {
  const env: NodeJS.ProcessEnv = {}
  let providerKeyCount = 0
  const add = (variable: string | undefined, key: string | null | undefined) => {
    if (!variable || !key) return
    env[variable] = key
    providerKeyCount++
  }

  try {
    const defaultId = getDefaultProviderAccountId()
    const account = defaultId && getProviderAccount(defaultId)
    if (account) add(getProviderEnvVar(account.vendorId), getApiKey(account.id))
    for (const id of listProviderEnvVars()) add(getProviderEnvVar(id), getApiKey(id))
    add(platformKeyVariable, getPlatformApiKey()?.trim())
  } catch (error) {
    logger.warn("The Gateway starts without the stored keys, which can't be read:", error)
  }
  return { env, providerKeyCount }
}

/**
 * Returns what the agents' commands get instead of these keys: the user's own values, or null to remove the variable.
 */
export function userProviderVariables(): Record<string, string | null> {
  const names = [...listProviderEnvVars().flatMap(id => getProviderEnvVar(id) ?? []), platformKeyVariable]
  return Object.fromEntries(
    [...names, managedNamesVariable].map(name => [name, userEnvironment[name] ?? null]),
  )
}
