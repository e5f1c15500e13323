import type { ProviderAccount } from "../../../common/provider-account.ts"
import { getProviderAccount } from "../accounts/account-records.ts"

/** Returns the account of a sign-in. An existing one keeps what the user has changed in it, except for `fields`. */
export function signedInAccount(
  id: string,
  usualLabel: string,
  fields: Pick<ProviderAccount, "vendorId" | "authMode"> & Partial<ProviderAccount>,
): ProviderAccount {
  const now = new Date().toISOString()
  const account = { label: usualLabel, enabled: true, isDefault: false, createdAt: now }
  return { ...account, ...getProviderAccount(id), ...fields, id, updatedAt: now }
}
