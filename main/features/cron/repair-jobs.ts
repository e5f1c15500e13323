import { toGatewayChannelId } from "../../../common/channel-types.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { listAllSessions } from "../../chat/sessions/all-sessions.ts"
import { stringOrEmpty } from "../../core/text-of.ts"
import { warnOnce } from "../../core/warn-once.ts"
import { findAgentForChannel } from "../agents/bindings.ts"
import type { CronGateway, GatewayJob } from "./gateway-jobs.ts"

let isRepairing = false

/**
 * Repairs what older versions have stored. Results that were to be sent to no channel at all stay in the application
 * from now on: `jobs` is changed immediately. A task without an agent gets the one that answers in its channel. The
 * gateway is updated by one pass at a time, and the next pass retries what has failed.
 */
export async function repairJobs(gateway: CronGateway, jobs: GatewayJob[]): Promise<void> {
  const announced = jobs.filter(isAnnounced)
  const silent = announced.filter(({ delivery }) => !fieldsOf(delivery).channel)
  const ownerless = announced.filter(({ delivery, agentId }) => fieldsOf(delivery).channel && !agentId)
  for (const job of silent) keepInApplication(job)
  if (isRepairing) return
  isRepairing = true
  try {
    for (const { id } of silent) {
      await attempt(id, gateway.rpc("cron.update", { id, patch: { delivery: { mode: "none" } } }))
    }
    for (const job of ownerless) await attempt(job.id, assignOwner(gateway, job))
  } finally {
    isRepairing = false
  }
}

const attempt = (id: string, work: Promise<unknown>) =>
  work.catch(error => warnOnce(`The scheduled task "${id}" could not be repaired`, error))

const isAnnounced = ({ sessionTarget, payload, delivery }: GatewayJob) =>
  (sessionTarget === undefined || sessionTarget === "isolated") &&
  fieldsOf(payload).kind === "agentTurn" &&
  fieldsOf(delivery).mode === "announce"

function keepInApplication(job: GatewayJob): void {
  job.delivery = { mode: "none" }
  if (!isPlainObject(job.state) || !stringOrEmpty(job.state.lastError).includes("Channel is required")) return
  job.state = { ...job.state, lastError: undefined, lastStatus: "ok" }
}

async function assignOwner(gateway: CronGateway, job: GatewayJob): Promise<void> {
  const delivery = fieldsOf(job.delivery)
  const channel = toGatewayChannelId(stringOrEmpty(delivery.channel))
  const { to } = delivery
  let accountId = stringOrEmpty(delivery.accountId) || undefined
  let agentId = await findAgentForChannel(channel, accountId)
  const patch: JsonObject = {}
  if (!agentId && !accountId && typeof to === "string" && to) {
    accountId = (await findDeliveryAccountId(to, channel)) ?? undefined
    if (accountId) agentId = await findAgentForChannel(channel, accountId)
    patch.delivery = { accountId }
  }
  if (agentId) await gateway.rpc("cron.update", { id: job.id, patch: { ...patch, agentId } })
}

/** Returns the account through which the recipient got earlier messages, or null. `channelId` is the gateway's. */
export async function findDeliveryAccountId(recipient: string, channelId: string): Promise<string | null> {
  for (const { deliveryContext } of await listAllSessions()) {
    const { to, channel, accountId } = fieldsOf(deliveryContext)
    if (to === recipient && channel === channelId && typeof accountId === "string") return accountId
  }
  return null
}
