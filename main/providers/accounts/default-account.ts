import { parseModelRef, runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { usableAccounts } from "../../../common/usable-accounts.ts"
import { getProvidersSnapshot } from "../gateway-files/active-providers.ts"
import { defaultModelRefFor } from "../gateway-files/default-model.ts"
import { keyInfoOf } from "./key-info.ts"
import { listAccounts } from "./list-accounts.ts"
import { getDefaultProviderAccountId, getProviderAccount } from "./records.ts"

/** Where the user chose none, it is the account whose model the gateway takes. */
export async function isDefaultAccount(account: ProviderAccount): Promise<boolean> {
  const chosen = getDefaultProviderAccountId()
  if (chosen && getProviderAccount(chosen)) return chosen === account.id
  const inConfig = parseModelRef((await getProvidersSnapshot()).defaultModel)
  return inConfig?.providerKey === runtimeProviderKey(account)
}

export async function getDefaultAccountId(): Promise<string | null> {
  const chosen = getDefaultProviderAccountId()
  if (chosen && getProviderAccount(chosen)) return chosen
  for (const account of await listAccounts()) if (await isDefaultAccount(account)) return account.id
  return null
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
