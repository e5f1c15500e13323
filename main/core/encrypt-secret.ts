import { safeStorage } from "#shell"

const sealMark = "enc:v1:"

/** False without a key ring or while it stays closed: what was sealed can be read again another time. */
export const isKeyRingOpen = () => safeStorage.isEncryptionAvailable()

/** The form in which a secret goes into a file: encrypted where the desktop can do that, plain elsewhere. */
export function encryptSecret(text: string): string {
  if (!text || !isKeyRingOpen()) return text
  return sealMark + safeStorage.encryptString(text).toString("base64")
}

export function isSealed(stored: string): boolean {
  return stored.startsWith(sealMark)
}

/** Texts of earlier versions are plain. Fails when the desktop no longer has the key. */
export function decryptSecret(stored: string): string {
  if (!isSealed(stored)) return stored
  return safeStorage.decryptString(Buffer.from(stored.slice(sealMark.length), "base64"))
}
