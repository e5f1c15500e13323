import { stableJson } from "../stable-json.ts"

type Call = (method: string, params: unknown, timeoutMs: number | undefined) => Promise<unknown>

/**
 * Limits concurrent `chat.history` calls, the gateway's heaviest, and lets identical calls share one response: a page
 * in a hurry repeats them again and again.
 */
export class ChatHistoryLimiter {
  readonly #maxConcurrent: number
  readonly #inFlight = new Map<string, Promise<unknown>>()
  readonly #queue: (() => Promise<void>)[] = []
  #active = 0

  constructor({ maxConcurrentHistory = 2 } = {}) {
    this.#maxConcurrent = Math.max(1, maxConcurrentHistory)
  }

  run(method: string, params: unknown, timeoutMs: number | undefined, call: Call): Promise<unknown> {
    if (method !== "chat.history") return call(method, params, timeoutMs)
    const key = `${method}:${stableJson(params)}:${timeoutMs ?? "default"}`
    const shared = this.#inFlight.get(key)
    if (shared) return shared
    const response = this.#enqueue(() => call(method, params, timeoutMs))
    this.#inFlight.set(key, response)
    const forget = () => this.#inFlight.delete(key)
    // Handles a rejection, too: the callers see it, and this second promise must not report it as unhandled.
    response.then(forget, forget)
    return response
  }

  /** Nothing reads these numbers yet. For the exported diagnostics. */
  getDiagnostics() {
    return {
      activeHistory: this.#active,
      queuedHistory: this.#queue.length,
      inFlightHistory: this.#inFlight.size,
    }
  }

  #enqueue(task: () => Promise<unknown>) {
    return new Promise((resolve, reject) => {
      this.#queue.push(() => task().then(resolve, reject))
      this.#drain()
    })
  }

  #drain() {
    while (this.#active < this.#maxConcurrent) {
      const startNext = this.#queue.shift()
      if (!startNext) return
      this.#active += 1
      startNext().finally(() => {
        this.#active -= 1
        this.#drain()
      })
    }
  }
}
