import { randomBytes } from "node:crypto"
import type { AppSettings } from "../../../common/app-settings.ts"
import { decryptSecret, encryptSecret, isKeyRingOpen, isSealed } from "../encrypt-secret.ts"
import { logger } from "../logger.ts"
import { textIn } from "../text-of.ts"
import { defaultSettings } from "./default-settings.ts"
import { openJsonStore } from "./json-store.ts"

/**
 * The settings in their file. What is stored lies over the defaults at each read, so a key is always there.
 *
 * The gateway token is encrypted with the desktop's key ring, which can be slow and may even ask the user. So it is
 * made, written and read when somebody wants to know it, never because of the settings beside it.
 */
export function openSettings(path: string) {
  const defaults = defaultSettings()
  const newToken = `tessro-${randomBytes(16).toString("hex")}`
  let damagedFile: string | undefined
  const store = openJsonStore<AppSettings>(path, keptAs => {
    damagedFile = keptAs
  })
  /** Known once somebody has asked: a closed key ring would ask the user each time. */
  let token: string | undefined

  function stored(): Partial<AppSettings> {
    try {
      return store.read()
    } catch {
      return {}
    }
  }

  function readToken(): string {
    const kept = textIn(stored().gatewayToken) || newToken
    try {
      return isSealed(kept) ? decryptSecret(kept) : keepToken(kept)
    } catch (error) {
      if (!isKeyRingOpen()) {
        logger.warn("The gateway token can't be decrypted now; another one holds for this run:", error)
        return newToken
      }
      logger.warn("The gateway token can't be decrypted; a new one takes its place:", error)
      return keepToken(newToken)
    }
  }

  function keepToken(token: string): string {
    try {
      const sealed = encryptSecret(token)
      if (sealed !== stored().gatewayToken) store.write({ ...stored(), gatewayToken: sealed })
    } catch (error) {
      logger.warn("The gateway token can't be saved and holds for this run only:", error)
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

  /** Where the damaged file is in whose place the defaults hold. Only the first who asks is told. */
  function takeDamagedFile(): string | undefined {
    const file = damagedFile
    damagedFile = undefined
    return file
  }

  try {
    const kept = store.read()
    if (Object.keys(defaults).some(key => !Object.hasOwn(kept, key))) store.write({ ...defaults, ...kept })
  } catch (error) {
    logger.error(`The settings can't be kept; the defaults apply (${path}):`, error)
  }

  return { all, patch, reset, takeDamagedFile }
}
