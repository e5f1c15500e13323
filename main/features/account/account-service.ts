import type { PlatformRequest } from "../../../common/host/apiKey.ts"
import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { messageOf, trimmedText } from "../../core/text-of.ts"
import { unlockKeyRing } from "../../core/unlock-key-ring.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"
import { hasPlatformUrl, platformSetting } from "../../lumarix/endpoints.ts"
import {
  getPlatformApiKey,
  hasPlatformApiKey,
  loadPlatformApiKey,
  savePlatformApiKey,
} from "../../lumarix/key-store.ts"
import { maskKnownSecrets } from "../../lumarix/mask-known-secrets.ts"
import { requestPlatformApi } from "../../lumarix/platform-api.ts"
import { maskKey } from "../../providers/accounts/key-info.ts"
import { verifyPlatformApiKey } from "./check-key.ts"
import { parseBody, requestTimeout, sendForPage } from "./platform-response.ts"
import { requestPublicAuth } from "./public-auth.ts"

/** Returns the key in a request. Throws an error whose message the page shows. */
function readKey(payload: unknown): string {
  const key = trimmedText(fieldsOf(payload).apiKey)
  if (!key) throw new Error("API key cannot be empty")
  // Any other character can make the header invalid, and that error quotes the key.
  if (!/^[\x21-\x7e]+$/.test(key)) throw new Error("API key invalid")
  return key
}

export function createApiKeyHostService(gateway: GatewayManager): HostService<"apiKey"> {
  loadPlatformApiKey()

  /** Stores the key. Everything that needs it gets it in the background. */
  async function signIn(key: string) {
    await unlockKeyRing()
    savePlatformApiKey(key)
    const { applyNewPlatformKey } = await import("./sign-in.ts")
    applyNewPlatformKey(key, gateway)
  }
  async function signOut() {
    const { signOut } = await import("./sign-out.ts")
    signOut(gateway)
  }

  return {
    publicAuth: payload => requestPublicAuth(fieldsOf(payload) as Partial<PlatformRequest>),

    status: () => ({
      saved: hasPlatformApiKey(),
      hasAddress: hasPlatformUrl(),
      wechatLoginScript: platformSetting("wechatLoginScript"),
      transferImage: platformSetting("transferImage"),
      utcOffset: platformSetting("utcOffset"),
    }),

    validate: payload =>
      toResult(async () => {
        const key = readKey(payload)
        const check = await verifyPlatformApiKey(key)
        if (!check.ok) {
          logger.warn(`[api-key] validation failed (${check.status}): ${check.message}`)
          throw new Error(check.message)
        }
        await signIn(key)
        return check.info
      }),

    acceptLogin: payload =>
      toResult(async () => {
        const key = readKey(payload)
        await signIn(key)
        logKeyCheck(key)
        return null
      }),

    async value(payload) {
      const key = getPlatformApiKey()
      const verified = fieldsOf(payload).verify === true
      const check = verified && key ? await verifyPlatformApiKey(key) : undefined
      let error = check?.ok === false ? check.message : undefined
      // The user may have signed in again meanwhile.
      if (check?.ok === false && check.isRefused && getPlatformApiKey() === key) {
        logger.warn(`[api-key] stored key failed verification (${check.status}): ${check.message}; clearing.`)
        await signOut().catch(failure => {
          error = messageOf(failure)
          logger.error("[api-key] failed to clear the rejected key:", failure)
        })
      }
      return {
        apiKey: maskKey(getPlatformApiKey()),
        saved: hasPlatformApiKey(),
        verified,
        info: check?.ok && getPlatformApiKey() === key ? check.info : null,
        ...(error && { error }),
      }
    },

    async proxy(payload) {
      const { path, method, headers, body, apiPrefix } = fieldsOf(payload) as Partial<typeof payload>
      if (!trimmedText(path)) return { success: false, status: 400, error: "path is required" }
      const key = getPlatformApiKey()
      return sendForPage(
        () => requestPlatformApi(path!, { method, headers, body, apiPrefix, signal: requestTimeout() }),
        text => parseBody(maskKnownSecrets(text, [key])),
      )
    },

    async refreshCatalog(payload) {
      const { refreshPlatformModelCatalog } = await import("./catalog/refresh.ts")
      const { ok, ...rest } = await refreshPlatformModelCatalog(gateway, {
        force: fieldsOf(payload).force === true,
      })
      return { success: ok, ...rest }
    },

    async clear() {
      try {
        await signOut()
        return { success: true }
      } catch (error) {
        return { success: false, error: messageOf(error) }
      }
    },
  }
}

async function toResult<Info>(work: () => Promise<Info>) {
  try {
    return { success: true as const, info: await work() }
  } catch (error) {
    return { success: false as const, error: messageOf(error) }
  }
}

/**
 * Logs whether the platform accepts a new key. Nobody waits for that, since the platform has issued the key a moment
 * ago.
 */
function logKeyCheck(key: string): void {
  const start = Date.now()
  verifyPlatformApiKey(key)
    .then(check => {
      const time = `${Date.now() - start}ms`
      if (check.ok) logger.info(`[api-key] background /getInfo validation completed in ${time}`)
      else
        logger.warn(
          `[api-key] background /getInfo validation failed in ${time} (${check.status}): ${check.message}`,
        )
    })
    .catch(error => logger.error("[api-key] background validation failed:", error))
}
