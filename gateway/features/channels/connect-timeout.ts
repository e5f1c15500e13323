import type { Channel, Client } from "./channel.ts"
import { noClient } from "./problems.ts"
import { withTimeout } from "./with-timeout.ts"

const longestAttempt = 60_000

/** The client of a service that may never answer. One that comes too late is closed. */
export async function clientInTime({ id, name }: Channel, connecting: Promise<Client>): Promise<Client> {
  try {
    return await withTimeout(longestAttempt, connecting, `${name} doesn't answer`)
  } catch (error) {
    connecting.then(client => client.close()).catch(() => {})
    // Its package can be left out of an installation.
    if (/MODULE_NOT_FOUND$/.test(String((error as NodeJS.ErrnoException).code))) throw new Error(noClient(id))
    throw error
  }
}
