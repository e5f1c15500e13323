import type { Link } from "../channel.ts"

/** Shorter than the time that any attempt has. */
const longestOpening = 45_000

/** A connection on its way, for packages that tell by events what becomes of it. */
export function opening(link: Link, name: string) {
  const { promise, resolve, reject } = Promise.withResolvers<void>()
  // An end before anybody waits is no fault of the program.
  promise.catch(() => {})
  function end(error: Error) {
    reject(error)
    link.lost(error)
  }
  return {
    ready: () => resolve(),
    end,
    /** Resolves when the connection stands. Else the client is closed, since some go on trying for ever. */
    async done(close: () => unknown) {
      const timer = setTimeout(() => end(new Error(`${name} doesn't answer`)), longestOpening)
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
