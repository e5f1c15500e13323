import { execFile } from "node:child_process"
import { rm } from "node:fs/promises"
import { promisify } from "node:util"
import { logger } from "../logger.ts"

/**
 * Removes a folder that nobody needs any more, in a place that others may share. A failure is only logged. Node's own
 * `rm` isn't used: if a colleague replaces a folder with a link at that moment, it deletes everything behind the link (a
 * race).
 */
export async function removeLeftover(path: string): Promise<void> {
  const isWindows = process.platform === "win32"
  const removing = isWindows
    ? rm(path, { recursive: true, force: true, maxRetries: 3 })
    : promisify(execFile)("rm", ["-rf", "--", path])
  await removing.catch(error => logger.warn(`Failed to remove the leftover folder ${path}:`, error))
}
