import { logger } from "../../core/logger.ts"
import { messageOf } from "../../core/text-of.ts"
import type { GatewayManager } from "../../gateway/manager/gateway-manager.ts"

const intervalMs = 5 * 60_000
const logIntervalMs = 60 * 60_000

/** Repairs the scheduled tasks even if the user never opens their page. */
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
