import type { ProviderAccount } from "../../../common/provider-account.ts"
import { getProviderAccount } from "../accounts/records.ts"

/** A new account, or what the user has made of it since an earlier sign-in. `fields` hold in either case. */
export function signedInAccount(
  id: string,
  usualLabel: string,
  fields: Pick<ProviderAccount, "vendorId" | "authMode"> & Partial<ProviderAccount>,
): ProviderAccount {
  const now = new Date().toISOString()
  const account = { label: usualLabel, enabled: true, isDefault: false, createdAt: now }
  return { ...account, ...getProviderAccount(id), ...fields, id, updatedAt: now }
}
