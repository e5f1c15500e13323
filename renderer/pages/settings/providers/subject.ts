import type { ProviderAccount, ProviderVendor } from "../../../../common/provider-account.ts"

/** Determines which fields the dialog shows. */
export type AccountKind = "key" | "signIn" | "ollama" | "custom"

/** The account that the dialog edits or adds. */
export interface Subject {
  /** The account's id, also if it has yet to be created. */
  id: string
  kind: AccountKind
  vendor: ProviderVendor
  account?: ProviderAccount
}

export const customVendor: ProviderVendor = { id: "custom", name: "Custom", canSignIn: false }

export function vendorOf({ vendorId }: ProviderAccount, vendors: readonly ProviderVendor[]): ProviderVendor {
  if (vendorId === customVendor.id) return customVendor
  return vendors.find(({ id }) => id === vendorId) ?? { id: vendorId, name: vendorId, canSignIn: false }
}

export function kindOf({ vendorId, authMode }: ProviderAccount): AccountKind {
  if (vendorId === "custom" || vendorId === "ollama") return vendorId
  return authMode === "oauth_device" || authMode === "oauth_browser" ? "signIn" : "key"
}

export const subjectOf = (account: ProviderAccount, vendors: readonly ProviderVendor[]): Subject => ({
  id: account.id,
  kind: kindOf(account),
  vendor: vendorOf(account, vendors),
  account,
})

export function newSubjectOf(vendor: ProviderVendor, kind: AccountKind): Subject {
  if (kind === "custom" || kind === "ollama") return { id: crypto.randomUUID(), kind, vendor }
  return { id: vendor.id === "openai" && kind === "signIn" ? "openai-codex" : vendor.id, kind, vendor }
}

/** Returns the kinds of account that can still be added for a vendor, the usual one first. */
export function freeKinds(vendor: ProviderVendor, accounts: readonly ProviderAccount[]): AccountKind[] {
  if (vendor.id === "custom" || vendor.id === "ollama") return [vendor.id]
  const taken = accounts.filter(({ vendorId }) => vendorId === vendor.id).map(kindOf)
  if (vendor.id !== "openai") {
    return taken.length ? [] : [vendor.defaultAuthMode === "oauth_device" ? "signIn" : "key"]
  }
  const kinds: AccountKind[] = taken.length && !vendor.canSignIn ? ["key"] : ["key", "signIn"]
  return kinds.filter(kind => !taken.includes(kind))
}

/** Whether MiniMax's other region has an account: the gateway treats both regions as one provider. */
export const isOtherRegionInUse = (vendor: ProviderVendor, accounts: readonly ProviderAccount[]) =>
  vendor.id.startsWith("minimax-portal") &&
  accounts.some(({ vendorId }) => vendorId.startsWith("minimax-portal") && vendorId !== vendor.id)
