import { parseModelRef, runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { usableAccounts } from "../../../common/usable-accounts.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { modelRefOf } from "../gateway-files/agents.ts"
import { defaultModelRefFor } from "../gateway-files/default-model.ts"
import { keyInfoOf } from "./key-info.ts"
import { listAccounts } from "./list-accounts.ts"
import { getDefaultProviderAccountId, getProviderAccount, listProviderAccountRecords } from "./records.ts"

/**
 * The one whose model the gateway takes, also when that was changed by hand. The user's choice counts where the gateway's
 * configuration names no account.
 */
export async function isDefaultAccount(account: ProviderAccount): Promise<boolean> {
  const model = valueAt(await readGatewayConfigRaw(), "agents.defaults.model")
  const inConfig = parseModelRef(modelRefOf(model))?.providerKey
  if (listProviderAccountRecords().some(other => runtimeProviderKey(other) === inConfig)) {
    return runtimeProviderKey(account) === inConfig
  }
  return getDefaultProviderAccountId() === account.id
}

export async function getDefaultAccountId(): Promise<string | null> {
  for (const account of await listAccounts()) if (await isDefaultAccount(account)) return account.id
  const chosen = getDefaultProviderAccountId()
  return chosen && getProviderAccount(chosen) ? chosen : null
}

/** Which account answers when the default one goes. */
export async function nextDefaultAccount(leaving: string): Promise<ProviderAccount | undefined> {
  const candidates = (await listAccounts()).filter(
    account => account.id !== leaving && defaultModelRefFor(account),
  )
  const keys = new Map<string, { hasKey: boolean }>()
  for (const account of candidates) keys.set(account.id, await keyInfoOf(account))
  return usableAccounts(candidates, keys, null)[0]
}
