import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"

const intervalMs = 5 * 60_000
const logIntervalMs = 60 * 60_000

/**
 * Repeats `repairJobs` every five minutes while the gateway runs. A task whose channel has no agent can only be
 * repaired once it has one, and the user may never open the page of the tasks.
 */
export function startRepairTimer(gateway: Pick<GatewayManager, "getStatus" | "rpc">): void {
  let lastLogged = Number.NEGATIVE_INFINITY
  const repair = async () => {
    if (gateway.getStatus().state !== "running") return
    const { requestJobs } = await import("./gateway-jobs.ts")
    const { repairJobs } = await import("./repair-jobs.ts")
    await repairJobs(gateway, await requestJobs(gateway))
  }
  const timer = setInterval(() => {
    repair().catch(error => {
      if (Date.now() - lastLogged < logIntervalMs) return
      lastLogged = Date.now()
      logger.debug(`Periodic cron repair error: ${messageOf(error)}`)
    })
  }, intervalMs)
  timer.unref()
}
