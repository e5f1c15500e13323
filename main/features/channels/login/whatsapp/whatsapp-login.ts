import { setTimeout as sleep } from "node:timers/promises"
import type { ChannelLoginPayloads } from "../../../../../common/host-events.ts"
import { logger } from "../../../../core/logger.ts"
import { messageOf } from "../../../../core/text-of.ts"
import type { NotifyPage } from "../notify-page.ts"
import { renderQrPngBase64 } from "../qr/qr-image.ts"
import { findWhatsAppLibrary } from "./find-library.ts"
import { makeLoginFolder, removeUnfinishedLogins, replaceLogin } from "./login-folders.ts"
import { runLinking } from "./run-linking.ts"

interface Options {
  notifyPage: NotifyPage
  /** Returns the URL of the library's main module. */
  findLibrary?: () => string
  /** Milliseconds. The unit of all pauses, which is shorter in tests. */
  second?: number
}

interface Login {
  accountId: string
  cancelling: AbortController
  code?: ChannelLoginPayloads["qr"]
}

/** Links WhatsApp with a phone that scans a code, for one account at a time. */
export class WhatsAppLogin {
  readonly #options: Required<Options>
  #current: Login | undefined
  /** Resolves when no login is running, and the files of incomplete ones are removed. */
  #ended: Promise<void> = Promise.resolve()

  constructor(options: Options) {
    this.#options = { findLibrary: findWhatsAppLibrary, second: 1000, ...options }
  }

  /** Starts a login. If one is running for this account, only shows its code again. */
  start(accountId = "default"): void {
    if (this.#current?.accountId === accountId) {
      if (this.#current.code) this.#options.notifyPage("qr", this.#current.code)
      return
    }
    const library = this.#options.findLibrary()
    const othersEnded = this.stop()
    const login: Login = { accountId, cancelling: new AbortController() }
    this.#current = login
    this.#ended = othersEnded.then(() => this.#run(login, library))
  }

  /** Cancels the current login. The account's earlier login isn't affected. */
  stop(): Promise<void> {
    this.#current?.cancelling.abort()
    this.#current = undefined
    return this.#ended
  }

  async #run(login: Login, library: string): Promise<void> {
    const { accountId } = login
    const { signal } = login.cancelling
    const { second } = this.#options
    try {
      await removeUnfinishedLogins()
      const folder = makeLoginFolder(accountId)
      const onCode = (text: string) => {
        login.code = { qr: renderQrPngBase64(text), raw: text }
        this.#options.notifyPage("qr", login.code)
      }
      await runLinking({ library, folder, second }, { signal, onCode })
      // The gateway connects with the same keys, and by then the service must have noticed that this connection has
      // ended.
      await sleep(5 * second, undefined, { signal })
      replaceLogin(folder, accountId)
      logger.info("whatsapp:login-success", { accountId })
      this.#end(login, "success", { accountId })
    } catch (error) {
      if (!signal.aborted) logger.error("whatsapp:login-error", error)
      this.#end(login, "error", messageOf(error))
    }
    await removeUnfinishedLogins().catch(error =>
      logger.warn("[WhatsAppLogin] Failed to remove the files of an incomplete login:", error),
    )
  }

  /** Ends a login and notifies the page, unless the login was cancelled. */
  #end<Step extends "success" | "error">(
    login: Login,
    step: Step,
    payload: ChannelLoginPayloads[Step],
  ): void {
    if (this.#current !== login) return
    this.#current = undefined
    this.#options.notifyPage(step, payload)
  }
}
