import { runtimeProviderKey } from "../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { listProviderAccountRecords } from "../accounts/account-records.ts"
import { getProviderSecret, setProviderSecret } from "../accounts/provider-secrets.ts"
import type { OAuthSecret } from "../accounts/provider-store.ts"
import { renewalOf } from "../sign-in/renewal.ts"
import { newestOAuthProfile, saveApiKeyToAuthProfiles, saveAuthProfile } from "./auth-profiles.ts"

/** Writes every account's key or tokens into the files of all agents. */
export async function syncProviderAuth(): Promise<void> {
  for (const account of listProviderAccountRecords()) await syncCredentials(account)
}

async function syncCredentials(account: ProviderAccount): Promise<void> {
  const secret = getProviderSecret(account.id)
  if (secret?.type === "oauth") await saveOAuthProfile(account, await withRenewedTokens(account, secret))
  else if (secret?.apiKey) await saveApiKeyToAuthProfiles(runtimeProviderKey(account), secret.apiKey)
}

/** Takes newer tokens from the agents' files: the gateway renews them there, and that voids the stored ones. */
async function withRenewedTokens(account: ProviderAccount, secret: OAuthSecret): Promise<OAuthSecret> {
  const profile = await newestOAuthProfile(runtimeProviderKey(account))
  if (!profile || profile.expires <= secret.expiresAt) return secret
  const { access, refresh, expires } = profile
  const renewed = { ...secret, accessToken: access, refreshToken: refresh, expiresAt: expires }
  setProviderSecret(renewed)
  return renewed
}

export async function saveOAuthProfile(account: ProviderAccount, secret: OAuthSecret): Promise<void> {
  const { accessToken, refreshToken, expiresAt, email, subject, tokenUrl } = secret
  await saveAuthProfile({
    type: "oauth",
    provider: runtimeProviderKey(account),
    access: accessToken,
    refresh: refreshToken,
    expires: expiresAt,
    email,
    projectId: subject,
    ...renewalOf(account.vendorId),
    ...(tokenUrl && { tokenUrl }),
  })
}
