import { logger } from "../../core/logger.ts"
import { unloadLaunchdService } from "./launchd-service.ts"
import { findOtherTessro } from "./other-tessro.ts"
import { listPortListeners } from "./port-listeners.ts"
import { type ProcessSystem, realSystem } from "./process-system.ts"

/** Ends all processes that listen on the port, except the application's own gateway. Returns their ids. */
export async function killPortConflicts(
  port: number,
  ownedPid?: number,
  system: ProcessSystem = realSystem,
): Promise<string[]> {
  const pids = (await listPortListeners(port, system)).filter(pid => pid !== String(ownedPid))
  if (pids.length > 0) await killOrphanListeners(port, pids, system)
  return pids
}

/** Ends the given processes. Throws, and ends none, if one of them is the gateway of another running application. */
export async function killOrphanListeners(port: number, pids: string[], system = realSystem): Promise<void> {
  const other = await findOtherTessro(pids)
  if (other) {
    throw new Error(
      `Another Tessro (process ${other.pid}, home folder ${other.home}) runs its gateway on port ${port}. ` +
        "Quit it, then start the gateway again.",
    )
  }
  logger.info(
    `Found orphaned process listening on port ${port} (PIDs: ${pids.join(", ")}), attempting to kill...`,
  )
  if (system.platform === "darwin") await unloadLaunchdService(system)
  if (system.platform === "win32") {
    for (const pid of pids) await system.run("taskkill", ["/F", "/PID", pid, "/T"], 5000).catch(() => {})
    await system.delay(2000)
    return
  }

  for (const pid of pids) signal(pid, "SIGTERM", system)
  if (await waitForExit(pids, 3000, system)) return
  for (const pid of pids) signal(pid, "SIGKILL", system)
  await waitForExit(pids, 1000, system)
}

async function waitForExit(pids: string[], timeoutMs: number, system: ProcessSystem): Promise<boolean> {
  const stepMs = 100
  for (let waited = 0; waited < timeoutMs; waited += stepMs) {
    if (!pids.some(pid => signal(pid, 0, system))) return true
    await system.delay(stepMs)
  }
  return false
}

/** Returns false if there is no such process, or if it belongs to somebody else. */
function signal(pid: string, name: NodeJS.Signals | 0, system: ProcessSystem): boolean {
  try {
    system.kill(Number(pid), name)
    return true
  } catch {
    return false
  }
}
