import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import type { SafeStorage } from "../types.ts"
import { keyRingKey } from "./key-ring.ts"

const algorithm = "aes-256-gcm"
const nonceBytes = 12
const tagBytes = 16

export function createSafeStorage(fetchKey = keyRingKey): SafeStorage {
  let keyOrState: Awaited<ReturnType<typeof fetchKey>> | undefined
  let pendingUnlock: Promise<void> | undefined

  const unlockKeyRing = async () => {
    keyOrState = await fetchKey()
    pendingUnlock = undefined
  }
  const requireKey = () => {
    if (!Buffer.isBuffer(keyOrState))
      throw new Error(
        "The desktop's key ring is not available. Unlock it, or install secret-tool, and try again.",
      )
    return keyOrState
  }

  return {
    async unlock() {
      if (!Buffer.isBuffer(keyOrState) && keyOrState !== "unanswered") pendingUnlock ??= unlockKeyRing()
      await pendingUnlock
      return typeof keyOrState === "string" ? keyOrState : "open"
    },

    isEncryptionAvailable() {
      // Callers would take false for a missing key ring, and store secrets as plain text.
      if (!keyOrState) throw new Error("The desktop's key ring has not answered yet.")
      return Buffer.isBuffer(keyOrState)
    },

    encryptString(text) {
      const nonce = randomBytes(nonceBytes)
      const cipher = createCipheriv(algorithm, requireKey(), nonce)
      const encrypted = [cipher.update(text, "utf8"), cipher.final()]
      return Buffer.concat([nonce, cipher.getAuthTag(), ...encrypted])
    },

    decryptString(encrypted) {
      const key = requireKey()
      try {
        const decipher = createDecipheriv(algorithm, key, encrypted.subarray(0, nonceBytes), {
          authTagLength: tagBytes,
        })
        decipher.setAuthTag(encrypted.subarray(nonceBytes, nonceBytes + tagBytes))
        return Buffer.concat([
          decipher.update(encrypted.subarray(nonceBytes + tagBytes)),
          decipher.final(),
        ]).toString("utf8")
      } catch (error) {
        throw new Error("This text was not encrypted with the key in the desktop's key ring.", {
          cause: error,
        })
      }
    },
  }
}

export const safeStorage = createSafeStorage()
