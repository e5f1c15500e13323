import { spawn } from "node:child_process"
import { once } from "node:events"
import { setTimeout as wait } from "node:timers/promises"

const driveTimeoutMs = 2000

/**
 * Whether the folder's drive responds. A process that accesses an unreachable network drive hangs until the drive is
 * back, so another process does it.
 */
export async function hasResponsiveDrive(folder: string): Promise<boolean> {
  const isThere = () => true
  // Without `stat`, the drive counts as responsive.
  const look = once(spawn("stat", ["-f", folder], { stdio: "ignore" }), "exit").then(isThere, isThere)
  return Promise.race([look, wait(driveTimeoutMs, false, { ref: false })])
}
