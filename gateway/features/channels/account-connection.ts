import { messageOf } from "../../core/error-message.ts"
import { log } from "../../core/log.ts"
import type { AccountSettings } from "./account-settings.ts"
import { type Channel, type Client, type Incoming, type Link, LoginRefused } from "./channel.ts"
import { queueConnect } from "./connect-queue.ts"
import { withConnectTimeout } from "./connect-timeout.ts"
import { loginOf, policyProblem } from "./problems.ts"

const maxBackoffMs = 5 * 60_000
/** Milliseconds. The limit of the backoff without a network: checking for it costs nothing, and messages wait. */
const maxOfflineBackoffMs = 20_000
/** Milliseconds. Only a connection that has lasted longer resets the backoff. */
const stableAfterMs = 60_000
const closedReason = "The account was changed or switched off"
/** Finds the error codes for a missing network, which each package puts into a message of its own. */
const offline = /\b(EAI_AGAIN|ENOTFOUND|ENETDOWN|ENETUNREACH|EHOSTUNREACH)\b/

export type ConnectionStatus = "connected" | "connecting" | "disconnected" | "error"

type Listener = {
  received(message: Incoming, connection: AccountConnection): void
  changed(): void
}

/** Keeps one account connected until it is closed. */
export class AccountConnection {
  readonly channel: Channel
  readonly settings: AccountSettings
  readonly #listener: Listener
  isConnected = false
  /** Why the account isn't connected. Undefined while it is, and before the first attempt has failed. */
  error?: string
  /** Why the latest reply or report couldn't be sent. Cleared when one is accepted, or when a message arrives. */
  #sendError?: string
  lastConnectedAt?: number
  lastInboundAt?: number
  lastOutboundAt?: number
  #client?: Client
  /** The link of the current client. Calls through older links are ignored. */
  #link?: Link
  #opening?: Promise<void>
  #isRefused = false
  #isClosed = false
  #failureCount = 0
  #retry?: NodeJS.Timeout

  constructor(channel: Channel, settings: AccountSettings, listener: Listener) {
    this.channel = channel
    this.settings = settings
    this.#listener = listener
  }

  get problem() {
    return this.error ?? this.#sendError ?? policyProblem(this.settings)
  }

  /** Stays "disconnected" during retries, until one succeeds. */
  get status(): ConnectionStatus {
    if (this.isConnected) return "connected"
    if (this.#isRefused) return "error"
    return this.error ? "disconnected" : "connecting"
  }

  /**
   * Connects or reconnects, and rejects with the reason if that fails. Retries then follow automatically, unless the
   * login was rejected.
   */
  open(): Promise<void> {
    if (this.#isRefused) return Promise.reject(new Error(this.error))
    this.#opening ??= this.#connect().finally(() => {
      this.#opening = undefined
    })
    return this.#opening
  }

  async #connect() {
    clearTimeout(this.#retry)
    await this.#drop().catch(() => {})
    if (this.#isClosed) throw new Error(closedReason)
    const link = this.#makeLink()
    this.#link = link
    try {
      const client = await queueConnect(() => this.#attempt(link))
      if (this.#link !== link) {
        await client.close()
        throw new Error(this.error ?? closedReason)
      }
      this.#client = client
      this.#restored()
    } catch (error) {
      if (this.#link === link) this.#failed(error)
      throw new Error(this.#reasonOf(error), { cause: error })
    }
  }

  #attempt(link: Link): Promise<Client> {
    if (this.#link !== link) throw new Error(closedReason)
    const { accountId: id, fields } = this.settings
    const { login } = loginOf(this.channel, this.settings)
    return withConnectTimeout(this.channel, this.channel.connect({ id, login, settings: fields }, link))
  }

  #makeLink(): Link {
    const ifCurrent =
      <Values extends unknown[]>(callback: (...values: Values) => void) =>
      (...values: Values) => {
        if (this.#link === link) callback(...values)
      }
    const link: Link = {
      receive: ifCurrent(message => {
        this.lastInboundAt = Date.now()
        this.#setSendError(undefined)
        try {
          this.#listener.received(message, this)
        } catch (error) {
          log.error(`A message from ${this.channel.name} could not be stored: ${messageOf(error)}`)
          throw error
        }
      }),
      interrupted: ifCurrent(error => {
        this.#interrupted(error)
        // The client may have given up without reporting it.
        this.#openAfter(maxBackoffMs)
      }),
      restored: ifCurrent(() => this.#restored()),
      lost: ifCurrent(error => this.#failed(error)),
    }
    return link
  }

  #restored() {
    clearTimeout(this.#retry)
    this.isConnected = true
    this.error = undefined
    this.lastConnectedAt = Date.now()
    this.#listener.changed()
  }

  #interrupted(error?: unknown) {
    this.isConnected = false
    this.error = error ? this.#reasonOf(error) : `The connection to ${this.channel.name} broke`
    this.#listener.changed()
  }

  #reasonOf(error: unknown): string {
    const reason = messageOf(error)
    return offline.test(reason) ? `No connection to ${this.channel.name}` : reason
  }

  #failed(error: unknown) {
    const lasted = this.isConnected && Date.now() - this.lastConnectedAt! > stableAfterMs
    this.#failureCount = lasted ? 1 : this.#failureCount + 1
    this.#isRefused = error instanceof LoginRefused
    const before = this.error
    this.#interrupted(error)
    // Logs a reason only when it changes: a night without a network is one line.
    if (this.error !== before) this.#log(messageOf(error))
    this.#drop().catch(() => {})
    const longest = offline.test(messageOf(error)) ? maxOfflineBackoffMs : maxBackoffMs
    if (!this.#isRefused) this.#openAfter(Math.min(1000 * 2 ** (this.#failureCount - 1), longest))
  }

  #openAfter(pauseMs: number) {
    clearTimeout(this.#retry)
    this.#retry = setTimeout(async () => {
      // A lost attempt can take long to end, and `open` would return it instead of starting another.
      await this.#opening?.catch(() => {})
      this.open().catch(() => {})
    }, pauseMs)
  }

  async send(to: string, text: string, repliedTo?: Incoming) {
    await this.#opening
    if (!this.#client || !this.isConnected)
      throw new Error(this.error ?? `${this.channel.name} is not connected`)
    try {
      await this.#client.send(to, text, repliedTo)
    } catch (error) {
      this.#setSendError(this.#reasonOf(error))
      throw error
    }
    this.lastOutboundAt = Date.now()
    this.#setSendError(undefined)
  }

  #setSendError(reason: string | undefined) {
    if (reason === this.#sendError) return
    this.#sendError = reason
    if (reason) this.#log(`The service rejected a text: ${reason}`)
    this.#listener.changed()
  }

  #log(text: string) {
    log.error(`${this.channel.id} ${this.settings.accountId}: ${text}`)
  }

  async check() {
    if (!this.#client) throw new Error(this.error ?? `${this.channel.name} is not connected`)
    await this.#client.check()
  }

  async close() {
    this.#isClosed = true
    clearTimeout(this.#retry)
    await this.#drop()
  }

  async #drop() {
    const client = this.#client
    this.#link = undefined
    this.#client = undefined
    this.isConnected = false
    await client?.close()
  }
}
