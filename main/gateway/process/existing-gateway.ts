import { probeGatewayChallenge } from "../protocol/probe-challenge.ts"
import { killOrphanListeners } from "./port-conflicts.ts"
import { waitForPortFree } from "./port-free.ts"
import { listPortListeners } from "./port-listeners.ts"
import { assertOwnListener } from "./port-listeners-linux.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"

interface ExistingGatewayQuery {
  port: number
  /** The gateway process that the application itself has started, if any. */
  ownedPid?: number
}

/**
 * Ends a foreign process that listens on the port, and throws if that isn't allowed or possible. Otherwise returns the
 * port if a usable gateway responds there.
 */
export async function findExistingGateway(
  { port, ownedPid }: ExistingGatewayQuery,
  system: ProcessSystem = realSystem,
): Promise<{ port: number } | null> {
  await assertOwnListener(port)
  const listeners = await listPortListeners(port, system)
  if (listeners.length > 0 && !listeners.includes(String(ownedPid))) {
    await killOrphanListeners(port, listeners, system)
    if (system.platform === "win32") await waitForPortFree(port, 10_000).catch(() => {})
    return null
  }
  return (await probeGatewayChallenge(port, 5000)) ? { port } : null
}
