import type { UtilityProcess } from "../../../shell/types.ts"
import { logger } from "../../core/logger.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"
import { killTreeNow } from "./process-tree.ts"

const timeToExitMs = 5000
const timeToDieMs = 500

/** Stops the child. Resolves when it has exited or has been killed, immediately if it isn't running. */
export function stopProcessTree(
  child: UtilityProcess,
  { gracefulTimeoutMs = 0 }: { gracefulTimeoutMs?: number } = {},
  system: ProcessSystem = realSystem,
): Promise<void> {
  const { pid } = child
  if (pid === undefined) return Promise.resolve()
  logger.info(`Stopping Gateway process (pid=${pid})`)

  return new Promise(resolve => {
    const finish = () => {
      clearTimeout(timer)
      child.off("exit", finish)
      resolve()
    }
    const requestExit = () => {
      timer = setTimeout(forceExit, timeToExitMs)
      if (system.platform === "win32") void taskkill(pid, "Windows process-tree kill failed", system)
      else child.kill()
    }
    const forceExit = async () => {
      logger.warn(`Gateway did not exit in time, force-killing (pid=${pid})`)
      if (system.platform === "win32") await taskkill(pid, "Forced Windows process-tree kill failed", system)
      else forceKillProcessTree(child)
      // The process exits within a moment, and its port is free only then. If it can't even be killed, nobody waits for
      // it.
      timer = setTimeout(finish, timeToDieMs)
    }

    let timer: NodeJS.Timeout | undefined
    child.once("exit", finish)
    if (gracefulTimeoutMs > 0) timer = setTimeout(requestExit, gracefulTimeoutMs)
    else requestExit()
  })
}

/** Kills the child and all that it started before the call returns, for an application that is about to exit. */
export function forceKillProcessTree(child: UtilityProcess): void {
  if (child.pid) killTreeNow(child.pid)
}

async function taskkill(pid: number, failure: string, system: ProcessSystem): Promise<void> {
  try {
    await system.run("taskkill", ["/F", "/PID", String(pid), "/T"], 5000)
  } catch (error) {
    logger.warn(`${failure} for Gateway pid=${pid}:`, error)
  }
}
