import type { Link } from "../channel.ts"

/** Milliseconds. Less than the timeout of `withConnectTimeout`. */
const openTimeoutMs = 45_000

/**
 * Turns the events with which some packages report their connection into a promise. To be created before connecting.
 */
export function pendingConnection(link: Link, name: string) {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  // Prevents an unhandled rejection if the connection fails before `done` is called.
  promise.catch(() => {})
  function end(error: Error) {
    reject(error)
    link.lost(error)
  }
  return {
    ready: () => resolve(),
    end,
    /** Resolves when the client is connected. Otherwise closes it, since some clients retry for ever, and rejects. */
    async done(close: () => unknown) {
      const timer = setTimeout(() => end(new Error(`${name} doesn't answer`)), openTimeoutMs)
      try {
        await promise
      } catch (error) {
        await close()
        throw error
      } finally {
        clearTimeout(timer)
      }
    },
  }
}
