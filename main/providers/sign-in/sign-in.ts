import { EventEmitter } from "node:events"
import type { ProviderAccount } from "../../../common/provider-account.ts"
import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import type { SignInEvents } from "./events.ts"
import { type SignInTokens, saveSignIn } from "./save-sign-in.ts"

export interface SignedIn {
  account: ProviderAccount
  tokens: SignInTokens
}

/** Runs one sign-in at a time: a new one cancels the old one, which then stores and emits nothing more. */
export abstract class SignIn extends EventEmitter<SignInEvents> {
  protected abstract readonly name: string
  #active: AbortController | undefined

  /** `signIn` has to obey its signal. Its errors are shown to the user. */
  protected begin(
    provider: string,
    accountId: string,
    signIn: (signal: AbortSignal) => Promise<SignedIn>,
  ): void {
    this.stopFlow()
    const active = new AbortController()
    this.#active = active
    this.emit("oauth:start", { provider, accountId })
    void this.#finish(provider, active, signIn(active.signal))
  }

  stopFlow(): void {
    if (!this.#active) return
    this.#active.abort()
    this.#active = undefined
    logger.info(`[${this.name}] Flow explicitly stopped`)
  }

  async #finish(provider: string, active: AbortController, signIn: Promise<SignedIn>): Promise<void> {
    try {
      const { account, tokens } = await signIn
      if (active.signal.aborted) return
      // The user has approved the sign-in, so it can't be cancelled any more.
      this.#active = undefined
      await saveSignIn(account, tokens)
      logger.info(`[${this.name}] Successfully completed OAuth for ${provider}`)
      this.emit("oauth:success", { provider, accountId: account.id })
    } catch (error) {
      if (active.signal.aborted) return
      if (this.#active === active) this.#active = undefined
      logger.error(`[${this.name}] Flow error for ${provider}:`, error)
      this.emit("oauth:error", { message: messageOf(error) })
    }
  }
}
