import { setTimeout as delay } from "node:timers/promises"
import { openExternalLink } from "../../core/external-links.ts"
import { oauthClientId, vendorUrl } from "../endpoints.ts"
import { miniMaxBaseUrl } from "../gateway-files/base-url.ts"
import { getProviderDefaultModel } from "../vendors.ts"
import type { SignInOptions } from "./events.ts"
import {
  type MiniMaxService,
  type MiniMaxTokens,
  pollMiniMaxDeviceToken,
  requestMiniMaxDeviceCode,
} from "./minimax-service.ts"
import { type SignedIn, SignIn } from "./sign-in.ts"
import { signedInAccount } from "./signed-in-account.ts"

const usualIntervalMs = 2000

/** Shows a code that the user enters on MiniMax's page, and polls for the tokens (OAuth's device flow). */
export class DeviceOAuth extends SignIn {
  protected readonly name = "DeviceOAuth"

  /** Returns once the sign-in has started. Its result is emitted as an event. */
  startFlow(provider: string, region: "global" | "cn" | undefined, options: SignInOptions): void {
    const id = options.accountId ?? provider
    this.begin(provider, id, async signal => {
      if (provider !== "minimax-portal" && provider !== "minimax-portal-cn") {
        throw new Error(`Unsupported OAuth provider type: ${provider}`)
      }
      const clientId = oauthClientId("minimax")
      if (!clientId) throw new Error("Tessro is not registered with MiniMax yet")
      const address = vendorUrl(region === "cn" ? "minimax-portal-cn" : provider)
      const tokens = await this.#obtainTokens(provider, { address, clientId, signal })
      return signedIn(provider, id, options.label, tokens)
    })
  }

  async #obtainTokens(provider: string, service: MiniMaxService): Promise<MiniMaxTokens> {
    const { signal } = service
    const code = await requestMiniMaxDeviceCode(service)
    signal.throwIfAborted()
    const { verificationUri } = code
    const userCode = URL.parse(verificationUri)?.searchParams.get("user_code") || code.userCode
    this.emit("oauth:code", { provider, verificationUri, userCode, expiresIn: 300 })
    void openExternalLink(verificationUri)

    let interval = code.interval ?? usualIntervalMs
    while (Date.now() < code.expiresAt) {
      const tokens = await pollMiniMaxDeviceToken(service, code)
      if (tokens) return tokens
      await delay(interval, undefined, { signal })
      interval = Math.max(interval, usualIntervalMs)
    }
    throw new Error("MiniMax OAuth timed out before authorization completed.")
  }
}

function signedIn(
  provider: "minimax-portal" | "minimax-portal-cn",
  id: string,
  label: string | undefined,
  { access, refresh, expires, resourceUrl, tokenUrl }: MiniMaxTokens,
): SignedIn {
  const isGlobal = provider === "minimax-portal"
  return {
    account: signedInAccount(id, isGlobal ? "MiniMax (Global)" : "MiniMax (CN)", {
      vendorId: provider,
      authMode: "oauth_device",
      baseUrl: miniMaxBaseUrl(resourceUrl ?? vendorUrl(provider)),
      model: getProviderDefaultModel(provider),
      ...(label && { label }),
    }),
    tokens: { accessToken: access, refreshToken: refresh, expiresAt: expires, tokenUrl },
  }
}

export const deviceOAuth = new DeviceOAuth()
