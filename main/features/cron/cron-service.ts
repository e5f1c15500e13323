import type { CronJobView } from "../../../common/host/cron.ts"
import type { HostService } from "../../../common/host-api.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { trimmedText } from "../../core/text-of.ts"
import { readDelivery } from "./delivery.ts"
import { type CronGateway, type GatewayJob, isJob, readStoredJobs, requestJobs } from "./gateway-jobs.ts"
import { buildSessionHistory } from "./history/session-history.ts"
import { toJobView } from "./job-view.ts"
import { repairJobs } from "./repair-jobs.ts"
import { buildUpdatePatch } from "./update-patch.ts"

/** The page's actions for scheduled tasks, which the gateway stores and runs. */
export function createCronHostService(gateway: CronGateway): HostService<"cron"> {
  return {
    list: () => listJobs(gateway),
    async create({ name, message, schedule, enabled, agentId, delivery }) {
      const job = await gateway.rpc("cron.add", {
        name,
        schedule: { kind: "cron", expr: schedule },
        payload: { kind: "agentTurn", message },
        enabled: typeof enabled === "boolean" ? enabled : true,
        wakeMode: "next-heartbeat",
        sessionTarget: "isolated",
        agentId: trimmedText(agentId) ?? "main",
        delivery: readDelivery(delivery),
      })
      if (!isJob(job)) throw new Error("Cron create returned an invalid job")
      return toJobView(job)
    },
    async update(payload) {
      const id = requireId(payload)
      const job = await gateway.rpc("cron.update", { id, patch: buildUpdatePatch(payload.input) })
      if (!isJob(job)) throw new Error("Cron update returned an invalid job")
      return toJobView(job)
    },
    delete: async payload => gateway.rpc("cron.remove", { id: requireId(payload) }),
    toggle: async payload =>
      gateway.rpc("cron.update", { id: requireId(payload), patch: { enabled: payload.enabled === true } }),
    trigger: async payload => gateway.rpc("cron.run", { id: requireId(payload), mode: "force" }),
    sessionHistory: payload => buildSessionHistory(gateway, payload),
    deliveryTargets: () => ({ success: true, targets: [] }),
  }
}

async function listJobs(gateway: CronGateway): Promise<CronJobView[]> {
  let jobs: GatewayJob[]
  try {
    jobs = await requestJobs(gateway)
  } catch {
    return (await readStoredJobs()).map(job => ({ ...toJobView(job), _fromFallback: true }))
  }
  // Not awaited: the list doesn't depend on the gateway's response.
  repairJobs(gateway, jobs).catch(error => logger.debug("Tasks could not be repaired:", error))
  return jobs.map(toJobView)
}

function requireId(payload: unknown): string {
  const id = trimmedText(fieldsOf(payload).id)
  if (!id) throw new Error("id is required")
  return id
}
