import { parseModelRef, runtimeProviderKey } from "../../../common/model-refs.ts"
import { isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { fillAt, setAt, valueAt } from "../../gateway/config/object-path.ts"
import { getProviderAccount } from "../accounts/account-records.ts"
import { getProviderDefaultModel } from "../vendors.ts"
import { modelRefOf } from "./agent-files.ts"

/** Returns the account's model as "provider/model", or undefined if neither the account nor its vendor has one. */
export function defaultModelRefFor(account: ProviderAccount): string | undefined {
  const model = account.model?.trim() || getProviderDefaultModel(account.vendorId)
  return model && withKey(runtimeProviderKey(account), model)
}

/** Returns the fallbacks of the account's model: other models of the account, then those of other accounts. */
function resolveFallbackModelRefs(account: ProviderAccount): string[] {
  const key = runtimeProviderKey(account)
  const own = (account.fallbackModels ?? []).map(model => model.trim()).filter(Boolean)
  const others = (account.fallbackAccountIds ?? []).flatMap(id => {
    const other = id === account.id ? null : getProviderAccount(id)
    return (other && defaultModelRefFor(other)) || []
  })
  return [...new Set([...own.map(model => withKey(key, model)), ...others])]
}

export function setGatewayDefaultModel(config: JsonObject, account: ProviderAccount, primary: string): void {
  const fallbacks = handWrittenFallbacks(config, account) ?? resolveFallbackModelRefs(account)
  setAt(config, "agents.defaults.model", { primary, fallbacks })
  fillAt(config, "gateway.mode", "local")
}

/** Returns the fallbacks that somebody wrote beside the account's model. They stay until the account has its own. */
function handWrittenFallbacks(config: JsonObject, account: ProviderAccount): unknown {
  const model = valueAt(config, "agents.defaults.model")
  if (account.fallbackModels || account.fallbackAccountIds || !isPlainObject(model)) return undefined
  const isOfAccount = parseModelRef(modelRefOf(model))?.providerKey === runtimeProviderKey(account)
  return isOfAccount ? model.fallbacks : undefined
}

const withKey = (key: string, model: string) => (model.startsWith(`${key}/`) ? model : `${key}/${model}`)
