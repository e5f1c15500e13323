import { spawn } from "node:child_process"
import { once } from "node:events"
import { setTimeout as wait } from "node:timers/promises"

const longestWait = 2000

/**
 * Whether the folder's drive is there. Whoever looks at a network drive that is gone waits until it is back, so another
 * process does.
 */
export async function isDriveResponsive(folder: string): Promise<boolean> {
  const isThere = () => true
  // Where there is no such program, the drive is used as any other.
  const look = once(spawn("stat", ["-f", folder], { stdio: "ignore" }), "exit").then(isThere, isThere)
  return Promise.race([look, wait(longestWait, false, { ref: false })])
}
