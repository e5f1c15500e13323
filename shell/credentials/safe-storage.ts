import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import type { SafeStorage } from "../types.ts"
import { keyRingKey } from "./key-ring.ts"

const cipher = "aes-256-gcm"
const nonceLength = 12
const tagLength = 16
/** A closed key ring asks the user to open it: not again for each of several secrets. */
const retryAfter = 60_000

export function createSafeStorage(fetchKey = keyRingKey, now = () => performance.now()): SafeStorage {
  let key: Buffer | undefined
  let failedAt = Number.NEGATIVE_INFINITY

  const getKey = () => {
    if (key || now() - failedAt < retryAfter) return key
    key = fetchKey()
    if (!key) failedAt = now()
    return key
  }
  const requireKey = () => {
    const key = getKey()
    if (!key)
      throw new Error(
        "The desktop's key ring is not available. Unlock it, or install secret-tool, and try again.",
      )
    return key
  }

  return {
    isEncryptionAvailable: () => Boolean(getKey()),

    encryptString(text) {
      const nonce = randomBytes(nonceLength)
      const seal = createCipheriv(cipher, requireKey(), nonce)
      const sealed = [seal.update(text, "utf8"), seal.final()]
      return Buffer.concat([nonce, seal.getAuthTag(), ...sealed])
    },

    decryptString(sealed) {
      const key = requireKey()
      try {
        const open = createDecipheriv(cipher, key, sealed.subarray(0, nonceLength), {
          authTagLength: tagLength,
        })
        open.setAuthTag(sealed.subarray(nonceLength, nonceLength + tagLength))
        return Buffer.concat([open.update(sealed.subarray(nonceLength + tagLength)), open.final()]).toString(
          "utf8",
        )
      } catch (error) {
        throw new Error("This text was not encrypted with the key in the desktop's key ring.", {
          cause: error,
        })
      }
    },
  }
}

export const safeStorage = createSafeStorage()
