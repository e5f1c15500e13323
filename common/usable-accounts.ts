import type { ProviderAccount } from "./provider-account.ts"

export type AccountKeys = ReadonlyMap<string, { hasKey: boolean }>

export function isAccountUsable(
  { id, authMode }: Pick<ProviderAccount, "id" | "authMode">,
  keys: AccountKeys,
): boolean {
  const needsNoKey = ["oauth_device", "oauth_browser", "local"].includes(authMode ?? "")
  return needsNoKey || (keys.get(id)?.hasKey ?? false)
}

/** Returns the enabled accounts that have a key or need none: the default one first, then the most recently changed. */
export function usableAccounts(
  accounts: readonly ProviderAccount[],
  keys: AccountKeys,
  defaultAccountId: string | null,
): ProviderAccount[] {
  const isDefault = (account: ProviderAccount) => Number(account.id === defaultAccountId)
  return accounts
    .filter(account => account.enabled === true && isAccountUsable(account, keys))
    .sort((a, b) => isDefault(b) - isDefault(a) || b.updatedAt.localeCompare(a.updatedAt))
}
