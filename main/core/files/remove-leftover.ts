import { execFile } from "node:child_process"
import { rm } from "node:fs/promises"
import { setTimeout } from "node:timers/promises"
import { promisify } from "node:util"
import { logger } from "../logger.ts"

/**
 * Removes a folder that nobody needs any more, in a place that others may share. A failure is only logged. Node's own
 * `rm` isn't used: if a colleague replaces a folder with a link at that moment, it deletes everything behind the link (a
 * race). The system's `rm` comes first: some people have one of their own, which asks, or moves files to the trash.
 */
export async function removeLeftover(path: string): Promise<void> {
  const env = { PATH: `/bin:/usr/bin:${process.env.PATH}` }
  for (let tries = 1; ; tries++) {
    try {
      if (process.platform === "win32") await rm(path, { recursive: true, force: true })
      else await promisify(execFile)("rm", ["-rf", "--", path], { env })
      return
    } catch (error) {
      if (tries === 4) return logger.warn(`Failed to remove the leftover folder ${path}:`, error)
    }
    // A program that is just ending may have added a file meanwhile, such as a command of a deleted agent.
    await setTimeout(tries * 100)
  }
}
