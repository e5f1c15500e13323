import { randomBytes } from "node:crypto"
import type { AppSettings } from "../../../common/app-settings.ts"
import { decryptSecret, encryptSecret, isEncrypted, isKeyRingOpen } from "../encrypt-secret.ts"
import { logger } from "../logger.ts"
import { stringOrEmpty } from "../text-of.ts"
import { defaultSettings } from "./default-settings.ts"
import { openJsonStore } from "./json-store.ts"

/**
 * Opens the settings file. Each read merges the stored values into the defaults, so no key is ever missing.
 *
 * The gateway token is encrypted with the desktop's key ring, which can be slow and may even ask the user. So the token
 * is encrypted, stored and decrypted only when it is needed itself, never because of other settings.
 */
export function openSettings(path: string) {
  const defaults = defaultSettings()
  const newToken = `tessro-${randomBytes(16).toString("hex")}`
  let corruptFile: string | undefined
  const store = openJsonStore<AppSettings>(path, quarantinePath => {
    corruptFile = quarantinePath
  })
  /** The token, cached at its first use: it must stay the same for this run, even if the key ring is unlocked later. */
  let token: string | undefined

  function stored(): Partial<AppSettings> {
    try {
      return store.read()
    } catch {
      return {}
    }
  }

  function readToken(): string {
    const kept = stringOrEmpty(stored().gatewayToken) || newToken
    try {
      return isEncrypted(kept) ? decryptSecret(kept) : storeToken(kept)
    } catch (error) {
      if (!isKeyRingOpen()) {
        logger.warn("The gateway token can't be decrypted now; another one applies to this run:", error)
        return newToken
      }
      logger.warn("The gateway token can't be decrypted; a new one replaces it:", error)
      return storeToken(newToken)
    }
  }

  function storeToken(token: string): string {
    try {
      const encrypted = encryptSecret(token)
      if (encrypted !== stored().gatewayToken) store.write({ ...stored(), gatewayToken: encrypted })
    } catch (error) {
      logger.warn("The gateway token can't be saved and applies to this run only:", error)
    }
    return token
  }

  function all(): AppSettings {
    return {
      ...defaults,
      ...stored(),
      get gatewayToken() {
        token ??= readToken()
        return token
      },
    }
  }

  function patch(changes: Partial<AppSettings>): void {
    const { gatewayToken, ...rest } = changes
    store.write({
      ...store.read(),
      ...rest,
      ...(gatewayToken && { gatewayToken: encryptSecret(gatewayToken) }),
    })
    token = gatewayToken || token
  }

  function reset(): void {
    store.write(defaults)
    token = undefined
  }

  /** Returns the new path of a corrupt settings file that the defaults have replaced, but only to the first caller. */
  function takeCorruptFile(): string | undefined {
    const file = corruptFile
    corruptFile = undefined
    return file
  }

  try {
    const kept = store.read()
    if (Object.keys(defaults).some(key => !Object.hasOwn(kept, key))) store.write({ ...defaults, ...kept })
  } catch (error) {
    logger.error(`The settings can't be stored; the defaults apply (${path}):`, error)
  }

  return { all, patch, reset, takeCorruptFile }
}
