import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto"
import type { SafeStorage } from "../types.ts"
import { keyRingKey } from "./key-ring.ts"

const cipher = "aes-256-gcm"
const nonceLength = 12
const tagLength = 16

export function createSafeStorage(fetchKey = keyRingKey): SafeStorage {
  let answer: Awaited<ReturnType<typeof fetchKey>> | undefined
  let asking: Promise<void> | undefined

  const ask = async () => {
    answer = await fetchKey()
    asking = undefined
  }
  const requireKey = () => {
    if (!Buffer.isBuffer(answer))
      throw new Error(
        "The desktop's key ring is not available. Unlock it, or install secret-tool, and try again.",
      )
    return answer
  }

  return {
    async unlock() {
      if (!Buffer.isBuffer(answer) && answer !== "unanswered") asking ??= ask()
      await asking
      return typeof answer === "string" ? answer : "open"
    },

    isEncryptionAvailable() {
      // Callers would take false for a missing key ring, and store secrets as plain text.
      if (!answer) throw new Error("The desktop's key ring has not answered yet.")
      return Buffer.isBuffer(answer)
    },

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
