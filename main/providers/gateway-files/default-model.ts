import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import type { JsonObject } from "../../core/plain-object.ts"
import { fillAt, setAt } from "../../gateway/config/object-path.ts"
import { getProviderAccount } from "../accounts/records.ts"
import { getProviderDefaultModel } from "../vendors.ts"

/** The account's model by its full name; undefined when neither account nor vendor names one. */
export function defaultModelRefFor(account: ProviderAccount): string | undefined {
  const model = account.model?.trim() || getProviderDefaultModel(account.vendorId)
  return model && withKey(runtimeProviderKey(account), model)
}

/** What answers when the account's model doesn't: other models of its own, then those of other accounts. */
export function resolveFallbackModelRefs(account: ProviderAccount): string[] {
  const key = runtimeProviderKey(account)
  const own = (account.fallbackModels ?? []).map(model => model.trim()).filter(Boolean)
  const others = (account.fallbackAccountIds ?? []).flatMap(id => {
    const other = id === account.id ? null : getProviderAccount(id)
    return (other && defaultModelRefFor(other)) || []
  })
  return [...new Set([...own.map(model => withKey(key, model)), ...others])]
}

export function setGatewayDefaultModel(config: JsonObject, primary: string, fallbacks: string[]): void {
  setAt(config, "agents.defaults.model", { primary, fallbacks })
  fillAt(config, "gateway.mode", "local")
}

const withKey = (key: string, model: string) => (model.startsWith(`${key}/`) ? model : `${key}/${model}`)
