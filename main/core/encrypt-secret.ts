import { safeStorage } from "#shell"

const encryptedPrefix = "enc:v1:"

/** False if there is no key ring, or if it is locked: encrypted secrets can then be read again another time. */
export const isKeyRingOpen = () => safeStorage.isEncryptionAvailable()

/** Encrypts a secret that is to be stored. It stays plain text where the desktop can't encrypt. */
export function encryptSecret(text: string): string {
  if (!text || !isKeyRingOpen()) return text
  return encryptedPrefix + safeStorage.encryptString(text).toString("base64")
}

export function isEncrypted(stored: string): boolean {
  return stored.startsWith(encryptedPrefix)
}

/** Returns the plain text of earlier versions as it is. Throws if the key ring is locked or no longer has the key. */
export function decryptSecret(stored: string): string {
  if (!isEncrypted(stored)) return stored
  return safeStorage.decryptString(Buffer.from(stored.slice(encryptedPrefix.length), "base64"))
}
