import type { ProviderAccount } from "./provider-account.ts"

/** A model's full name, "provider/model". The provider key is the gateway's name for the provider. */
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

/** Removes the provider key from a model's full name, and returns any other name unchanged. */
export function withoutProviderKey(model: string, providerKey: string): string {
  return model.startsWith(`${providerKey}/`) ? model.slice(providerKey.length + 1) : model
}

/**
 * Returns the name under which an account stores a model: the model's own name or, if that looks like a full name, the
 * full one. Groq's model "groq/compound" becomes "groq/groq/compound".
 */
export function storedModelName(modelId: string, providerKey: string): string {
  return modelId.startsWith(`${providerKey}/`) ? `${providerKey}/${modelId}` : modelId
}

/** Returns the gateway's name for an account's provider. */
export function runtimeProviderKey(
  account: Pick<ProviderAccount, "id" | "vendorId" | "authMode" | "metadata">,
): string {
  const { id, vendorId, authMode, metadata } = account
  if (vendorId === "openai" && authMode === "oauth_browser") return "openai-codex"
  return metadata?.runtimeKey || runtimeProviderKeyFor(vendorId, id)
}

/** Returns the gateway's name for a vendor's provider, if only ids are known. */
export function runtimeProviderKeyFor(vendorId: string, accountId: string): string {
  if (vendorId === "minimax-portal-cn") return "minimax-portal"
  if (vendorId !== "custom" && vendorId !== "ollama") return vendorId
  // A user can have several accounts of these two vendors, so each gets a key of its own. Some account ids already are
  // such a key.
  const isKey = accountId.startsWith(`${vendorId}-`) && /^[^-]{8}$/.test(accountId.slice(vendorId.length + 1))
  return isKey ? accountId : `${vendorId}-${accountId.replaceAll("-", "").slice(0, 8)}`
}
