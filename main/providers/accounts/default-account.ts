import { parseModelRef, runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { usableAccounts } from "../../../common/usable-accounts.ts"
import { readGatewayConfigRaw } from "../../gateway/config/gateway-config.ts"
import { valueAt } from "../../gateway/config/object-path.ts"
import { modelRefOf } from "../gateway-files/agent-files.ts"
import { defaultModelRefFor } from "../gateway-files/default-model.ts"
import {
  getDefaultProviderAccountId,
  getFormerDefaultAccountId,
  getProviderAccount,
  listProviderAccountRecords,
} from "./account-records.ts"
import { keyInfoOf } from "./key-info.ts"
import { listAccounts } from "./list-accounts.ts"

/**
 * Returns a function that tests for the default account: the one whose model the gateway uses, even if that was changed
 * by hand. The stored choice counts only if the gateway's configuration names no account.
 */
async function defaultAccountTest(): Promise<(account: ProviderAccount) => boolean> {
  const model = valueAt(await readGatewayConfigRaw(), "agents.defaults.model")
  const inConfig = parseModelRef(modelRefOf(model))?.providerKey
  const isInConfig = (account: ProviderAccount) => runtimeProviderKey(account) === inConfig
  if (listProviderAccountRecords().some(isInConfig)) return isInConfig
  const chosen = getDefaultProviderAccountId()
  return ({ id }) => id === chosen
}

export async function isDefaultAccount(account: ProviderAccount): Promise<boolean> {
  const isDefault = await defaultAccountTest()
  return isDefault(account)
}

/** Returns the account whose model the gateway uses, or else the stored choice (`getDefaultProviderAccountId`). */
export async function getDefaultAccountId(): Promise<string | null> {
  const accounts = await listAccounts()
  const account = accounts.find(await defaultAccountTest())
  if (account) return account.id
  // The gateway's files may lack the chosen account, for example if they were replaced. It isn't listed until the next
  // start.
  const chosen = getDefaultProviderAccountId()
  return chosen && getProviderAccount(chosen) ? chosen : null
}

/**
 * Returns the account that replaces a removed default: the first that can be used and has a model, beginning with the
 * default before it, then the most recently changed one.
 */
export async function nextDefaultAccount(removedId: string): Promise<ProviderAccount | undefined> {
  const candidates = (await listAccounts()).filter(
    account => account.id !== removedId && defaultModelRefFor(account),
  )
  const keys = new Map<string, { hasKey: boolean }>()
  for (const account of candidates) keys.set(account.id, await keyInfoOf(account))
  return usableAccounts(candidates, keys, getFormerDefaultAccountId())[0]
}
