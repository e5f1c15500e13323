import { setTimeout as wait } from "node:timers/promises"
import type { Channel, Client } from "./channel.ts"
import { noClient } from "./problems.ts"

const longestAttempt = 60_000

/** The client of a service that may never answer. One that comes too late is closed. */
export async function clientInTime({ id, name }: Channel, connecting: Promise<Client>): Promise<Client> {
  const timer = new AbortController()
  const late = wait(longestAttempt, undefined, { signal: timer.signal }).then(() => {
    connecting.then(client => client.close()).catch(() => {})
    throw new Error(`${name} doesn't answer`)
  })
  // Ends as a failure too when the client was in time.
  late.catch(() => {})
  try {
    return await Promise.race([connecting, late])
  } catch (error) {
    // Its package can be left out of an installation.
    if (/MODULE_NOT_FOUND$/.test(String((error as NodeJS.ErrnoException).code))) throw new Error(noClient(id))
    throw error
  } finally {
    timer.abort()
  }
}
