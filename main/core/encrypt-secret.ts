import { safeStorage } from "#shell"

const encryptedPrefix = "enc:v1:"

/**
 * Whether secrets can be encrypted and decrypted. False if there is no key ring, or if it is locked: encrypted secrets
 * may then be readable another time. Throws before `unlockKeyRing` has resolved once.
 */
export const isKeyRingOpen = () => safeStorage.isEncryptionAvailable()

/** Encrypts a secret that is to be stored. Returns it as plain text if there is no key ring, or if it is locked. */
export function encryptSecret(text: string): string {
  if (!text || !isKeyRingOpen()) return text
  return encryptedPrefix + safeStorage.encryptString(text).toString("base64")
}

export function isEncrypted(stored: string): boolean {
  return stored.startsWith(encryptedPrefix)
}

/**
 * Returns a secret that is stored as plain text as it is. Throws if the key ring is locked or no longer has the key.
 */
export function decryptSecret(stored: string): string {
  if (!isEncrypted(stored)) return stored
  return safeStorage.decryptString(Buffer.from(stored.slice(encryptedPrefix.length), "base64"))
}
