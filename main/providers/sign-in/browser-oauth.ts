import { openExternalLink } from "../../core/external-links.ts"
import { getProviderAccount } from "../accounts/account-records.ts"
import { oauthClientId } from "../endpoints.ts"
import { callbackPath, startOAuthCallbackServer } from "./callback-server.ts"
import type { SignInOptions } from "./events.ts"
import {
  buildOpenAiAuthorizeRequest,
  exchangeOpenAiAuthorizationCode,
  type OpenAiTokens,
} from "./openai-service.ts"
import { type ReceivedCode, readPastedCode } from "./pasted-code.ts"
import { type SignedIn, SignIn } from "./sign-in.ts"
import { signedInAccount } from "./signed-in-account.ts"

/** The provider key of the models that this sign-in gives access to. */
const runtimeKey = "openai-codex"

/** OpenAI redirects the browser to no other port. */
const defaults = { port: 1455, manualCodeDelayMs: 60_000 }

/**
 * Signs in on OpenAI's page, which redirects the browser to this machine with a code. If that takes long, or if the
 * port is in use, the user is asked to paste the URL on which the browser has ended. The first code to arrive counts.
 */
export class BrowserOAuth extends SignIn {
  protected readonly name = "BrowserOAuth"
  readonly #settings: typeof defaults
  #code: PromiseWithResolvers<ReceivedCode> | undefined

  constructor(settings = defaults) {
    super()
    this.#settings = settings
  }

  /** Returns once the sign-in has started. Its result is emitted as an event. */
  startFlow(provider: string, { accountId = runtimeKey, label }: SignInOptions): void {
    this.begin(provider, accountId, async signal =>
      signedIn(provider, accountId, label, await this.#obtainTokens(provider, signal)),
    )
  }

  /** Returns false if no sign-in waits for a code. */
  submitManualCode(text: string): boolean {
    if (!text.trim() || !this.#code) return false
    this.#code.resolve(readPastedCode(text))
    this.#code = undefined
    return true
  }

  async #obtainTokens(provider: string, signal: AbortSignal): Promise<OpenAiTokens> {
    const clientId = oauthClientId("openai")
    if (!clientId) throw new Error("Tessro is not registered with OpenAI yet")
    const { port, manualCodeDelayMs } = this.#settings
    const request = buildOpenAiAuthorizeRequest(clientId, `http://localhost:${port}${callbackPath}`)
    const askForCode = (message: string) => {
      if (signal.aborted) return
      this.emit("oauth:code", { provider, mode: "manual", authorizationUrl: request.url, message })
    }

    const received = Promise.withResolvers<ReceivedCode>()
    // The sign-in may be cancelled before anything awaits this promise (an unhandled rejection).
    received.promise.catch(() => {})
    signal.addEventListener("abort", () => received.reject(signal.reason))
    this.#code = received
    const done = new AbortController()
    const manualCodeTimer = setTimeout(() => {
      askForCode("OpenAI OAuth callback timed out. Paste the final callback URL or code to continue.")
    }, manualCodeDelayMs)
    try {
      const isListening = await startOAuthCallbackServer({
        port,
        state: request.state,
        signal: AbortSignal.any([signal, done.signal]),
        onCode: code => received.resolve({ code }),
        onRefusal: reason => received.reject(new Error(`OpenAI refused the sign-in: ${reason}`)),
      })
      signal.throwIfAborted()
      void openExternalLink(request.url)
      if (!isListening) {
        clearTimeout(manualCodeTimer)
        askForCode(
          `OpenAI OAuth callback port ${port} is in use. Complete sign-in, then paste the final callback URL or code.`,
        )
      }
      const { code, state } = await received.promise
      clearTimeout(manualCodeTimer)
      if (state !== undefined && state !== request.state) throw new Error("OpenAI OAuth state mismatch")
      if (!code) throw new Error("Missing OpenAI authorization code")
      return await exchangeOpenAiAuthorizationCode(code, request, signal)
    } finally {
      clearTimeout(manualCodeTimer)
      done.abort()
      if (this.#code === received) this.#code = undefined
    }
  }
}

function signedIn(
  provider: string,
  id: string,
  label: string | undefined,
  { access, refresh, expires, accountId, email }: OpenAiTokens,
): SignedIn {
  const existing = getProviderAccount(id)
  return {
    account: signedInAccount(id, "OpenAI Codex", {
      vendorId: provider,
      authMode: "oauth_browser",
      model: modelOf(existing?.model) || "gpt-5.5",
      metadata: { ...existing?.metadata, email, resourceUrl: runtimeKey },
      ...(label && { label }),
    }),
    tokens: { accessToken: access, refreshToken: refresh, expiresAt: expires, email, subject: accountId },
  }
}

/** Drops a model of OpenAI's API ("openai/…"), since a sign-in offers others. */
function modelOf(stored = ""): string {
  const model = stored.trim()
  return model.startsWith("openai/") ? "" : model.slice(model.lastIndexOf("/") + 1)
}

export const browserOAuth = new BrowserOAuth()
