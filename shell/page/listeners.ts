/**
 * Passes each event to its channel's listeners in the order they were added. With `untilHeard`, an
 * event that finds no listener is stored, and the first `add` for that channel replays it through
 * `emit`.
 */
type Listener = (event: unknown, ...args: unknown[]) => void

interface Subscription {
  listener: Listener
  once: boolean
}

/** The listeners for each IPC channel, and events that wait for the channel's first listener. */
export class Listeners {
  #subscriptions = new Map<string, Subscription[]>()
  #unheard = new Map<string, unknown[][]>()

  add(channel: string, listener: Listener, once = false): void {
    // Builds a new array rather than pushing, so an `emit` that is looping over the old one isn't
    // disturbed.
    this.#subscriptions.set(channel, [...(this.#subscriptions.get(channel) ?? []), { listener, once }])
    const unheard = this.#unheard.get(channel)
    if (!unheard) return
    this.#unheard.delete(channel)
    // Waits until the caller's synchronous code has ended, so listeners added right after this one
    // get the stored events too.
    queueMicrotask(() => {
      for (const args of unheard) this.emit(channel, args)
    })
  }

  remove(channel: string, listener: Listener): void {
    const subscriptions = [...(this.#subscriptions.get(channel) ?? [])]
    const index = subscriptions.findLastIndex(subscription => subscription.listener === listener)
    if (index >= 0) subscriptions.splice(index, 1)
    this.#subscriptions.set(channel, subscriptions)
  }

  removeAll(channel: string): void {
    this.#subscriptions.delete(channel)
  }

  emit(channel: string, args: unknown[], untilHeard = false): void {
    const subscriptions = this.#subscriptions.get(channel) ?? []
    if (!subscriptions.length && untilHeard) {
      this.#unheard.set(channel, [...(this.#unheard.get(channel) ?? []), args])
    }
    for (const { listener, once } of subscriptions) {
      // Removed before the call, so an `emit` from inside the listener doesn't run it again.
      if (once) this.remove(channel, listener)
      try {
        listener({}, ...args)
      } catch (error) {
        reportError(error)
      }
    }
  }
}
