import { runtimeProviderKey } from "../../../common/model-refs.ts"
import { logger } from "../../core/logger.ts"
import { createProviderChanges, logFailedSync } from "../account-changes.ts"
import { getProviderAccount } from "../accounts/account-records.ts"
import type { RefreshableGateway } from "../gateway-files/gateway-refresh.ts"
import { removeProviderEverywhere } from "../gateway-files/remove-provider.ts"
import { payloadReader } from "../payloads.ts"
import { createLegacyActions } from "./legacy-provider-actions.ts"

/** For a warning: what each action was called when it was a function, and what replaces it. */
const replacements: Record<string, [name: string, replacement: string]> = {
  list: ["listLegacyProvidersWithKeyInfo", "listAccountsKeyInfo"],
  get: ["getLegacyProvider", "getAccount"],
  getDefault: ["getDefaultLegacyProvider", "getDefaultAccountId"],
  hasApiKey: ["hasLegacyProviderApiKey", "hasAccountApiKey"],
  getApiKey: ["getLegacyProviderApiKey", "getAccountApiKey"],
  save: ["saveLegacyProvider", "createAccount/updateAccount"],
  delete: ["deleteLegacyProvider", "deleteAccount"],
  setApiKey: ["setLegacyProviderApiKey", "setProviderSecret(accountId, api_key)"],
  deleteApiKey: ["deleteLegacyProviderApiKey", "deleteProviderSecret(accountId)"],
  setDefault: ["setDefaultLegacyProvider", "setDefaultAccount"],
}

/** Creates the module `provider` of the channel "app:request". */
export function createLegacyProviderModule(
  gateway: RefreshableGateway,
): Record<string, (payload: unknown) => unknown> {
  const actions = createLegacyActions("provider", async () => createProviderChanges(gateway, logFailedSync))
  const module = { ...actions, deleteApiKey: deleteKeyAndProvider }

  /** Callers of this module expect that the whole provider is removed from the gateway. */
  async function deleteKeyAndProvider(payload: unknown) {
    const account = getProviderAccount(payloadReader("provider").id(payload, "deleteApiKey"))
    const response = await actions.deleteApiKey(payload)
    if (account) {
      await logFailedSync("Failed to completely remove provider from Brantlix:", () =>
        removeProviderEverywhere(runtimeProviderKey(account)),
      )
    }
    return response
  }

  return Object.fromEntries(
    Object.entries(module).map(([name, action]) => [name, withWarning(name, action)] as const),
  )
}

function withWarning(action: string, run: (payload: unknown) => unknown) {
  let hasWarned = !Object.hasOwn(replacements, action)
  return (payload: unknown) => {
    if (!hasWarned) {
      const [name, replacement] = replacements[action]!
      logger.warn(
        `[provider-migration] Legacy provider API "${name}" is deprecated. Migrate to "${replacement}".`,
      )
    }
    hasWarned = true
    return run(payload)
  }
}
