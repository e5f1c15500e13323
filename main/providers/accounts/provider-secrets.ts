import { decryptSecret, encryptSecret } from "../../core/encrypt-secret.ts"
import { logger } from "../../core/logger.ts"
import { changeProviderStore, type ProviderSecret, readProviderStore } from "./provider-store.ts"

/**
 * Returns an account's key or tokens, or null if there are none. Also returns null if the desktop can't decrypt them,
 * for example while the key ring is locked, which is logged. So null is no reason to delete or replace anything: only
 * `hasProviderSecret` says whether there is a secret.
 */
export function getProviderSecret(accountId: string): ProviderSecret | null {
  const stored = storedSecret(accountId)
  if (!stored) return null
  try {
    return mapSecretTexts(stored, decryptSecret)
  } catch (error) {
    logger.error("Failed to retrieve API key:", error)
    return null
  }
}

export const hasProviderSecret = (accountId: string) => storedSecret(accountId) !== null

export function setProviderSecret(secret: ProviderSecret): void {
  writeSecret(secret.accountId, mapSecretTexts(secret, encryptSecret))
}

export function deleteProviderSecret(accountId: string): void {
  writeSecret(accountId, null)
}

/** Returns a function that restores the stored secret, even if it can't be decrypted. */
export function snapshotProviderSecret(accountId: string): () => void {
  const stored = storedSecret(accountId)
  return () => writeSecret(accountId, stored)
}

export function storeApiKey(accountId: string, apiKey: string): void {
  setProviderSecret({ type: "api_key", accountId, apiKey })
}

export function getApiKey(accountId: string): string | null {
  const secret = getProviderSecret(accountId)
  return (secret && secret.type !== "oauth" && secret.apiKey) || null
}

export function hasApiKey(accountId: string): boolean {
  const secret = storedSecret(accountId)
  return secret !== null && secret.type !== "oauth" && Boolean(secret.apiKey)
}

function storedSecret(accountId: string): ProviderSecret | null {
  const { providerSecrets, apiKeys } = readProviderStore()
  if (Object.hasOwn(providerSecrets, accountId)) return providerSecrets[accountId]!
  if (Object.hasOwn(apiKeys, accountId)) return { type: "api_key", accountId, apiKey: apiKeys[accountId]! }
  return null
}

function writeSecret(accountId: string, secret: ProviderSecret | null): void {
  changeProviderStore(({ providerSecrets, apiKeys }) => {
    delete providerSecrets[accountId]
    delete apiKeys[accountId]
    if (!secret) return
    providerSecrets[accountId] = secret
    if (secret.type !== "oauth" && secret.apiKey) apiKeys[accountId] = secret.apiKey
  })
}

function mapSecretTexts(secret: ProviderSecret, change: (text: string) => string): ProviderSecret {
  if (secret.type === "oauth") {
    const { accessToken, refreshToken } = secret
    return { ...secret, accessToken: change(accessToken), refreshToken: change(refreshToken) }
  }
  return secret.apiKey ? { ...secret, apiKey: change(secret.apiKey) } : secret
}
