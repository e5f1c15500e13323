import type { Channel, Client } from "./channel.ts"
import { noClient } from "./problems.ts"
import { withTimeout } from "./with-timeout.ts"

const connectTimeoutMs = 60_000

/** Waits for a client, but at most for a minute. A client that connects later is closed. */
export async function withConnectTimeout(
  { id, name }: Channel,
  connecting: Promise<Client>,
): Promise<Client> {
  try {
    return await withTimeout(connectTimeoutMs, connecting, `${name} doesn't answer`)
  } catch (error) {
    connecting.then(client => client.close()).catch(() => {})
    // The messenger's package can be missing in an installation.
    if (/MODULE_NOT_FOUND$/.test(String((error as NodeJS.ErrnoException).code))) throw new Error(noClient(id))
    throw error
  }
}
