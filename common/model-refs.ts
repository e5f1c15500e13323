import type { ProviderAccount } from "./provider-account.ts"

/** A model's full name is "provider/model", with the name under which the gateway knows the provider. */
export interface ModelRef {
  providerKey: string
  modelId: string
}

export function parseModelRef(ref: string | null | undefined): ModelRef | null {
  const text = ref?.trim() ?? ""
  const slash = text.indexOf("/")
  if (slash <= 0 || slash === text.length - 1) return null
  return { providerKey: text.slice(0, slash), modelId: text.slice(slash + 1) }
}

/** The model without its provider's key in front. */
export function withoutProviderKey(model: string, providerKey: string): string {
  return model.startsWith(`${providerKey}/`) ? model.slice(providerKey.length + 1) : model
}

/**
 * How an account stores a model of its provider: by its own name, or by the full one where the own name would be taken
 * for that. Groq has a model that is called "groq/compound".
 */
export function storedModelName(modelId: string, providerKey: string): string {
  return modelId.startsWith(`${providerKey}/`) ? `${providerKey}/${modelId}` : modelId
}

/** The name under which the gateway knows an account's provider. */
export function runtimeProviderKey(
  account: Pick<ProviderAccount, "id" | "vendorId" | "authMode" | "metadata">,
): string {
  const { id, vendorId, authMode, metadata } = account
  if (vendorId === "openai" && authMode === "oauth_browser") return "openai-codex"
  return metadata?.runtimeKey || runtimeProviderKeyFor(vendorId, id)
}

/** The same for an id without an account. */
export function runtimeProviderKeyFor(vendorId: string, accountId: string): string {
  if (vendorId === "minimax-portal-cn") return "minimax-portal"
  if (vendorId !== "custom" && vendorId !== "ollama") return vendorId
  // There can be several accounts of these, so each has a key of its own; some ids are such a key already.
  const isKey = accountId.startsWith(`${vendorId}-`) && /^[^-]{8}$/.test(accountId.slice(vendorId.length + 1))
  return isKey ? accountId : `${vendorId}-${accountId.replaceAll("-", "").slice(0, 8)}`
}
