import { toChannelType } from "../../../common/channel-types.ts"
import type { CronJobView, CronSchedule } from "../../../common/host/cron.ts"
import { fieldsOf } from "../../../common/plain-object.ts"
import { stringOrEmpty } from "../../core/text-of.ts"
import { readDelivery } from "./delivery.ts"
import { type GatewayJob, promptOf } from "./gateway-jobs.ts"

export function toJobView(job: GatewayJob): CronJobView {
  const { channel, ...delivery } = readDelivery(job.delivery)
  const channelType = channel && toChannelType(channel)
  const state = fieldsOf(job.state)
  const lastRunTime = isoTime(state.lastRunAtMs)
  return {
    id: job.id,
    name: stringOrEmpty(job.name),
    enabled: job.enabled !== false,
    message: promptOf(job),
    schedule: scheduleOf(job),
    delivery: { ...delivery, ...(channelType && { channel: channelType }) },
    ...(channelType && {
      target: {
        channelType,
        channelId: delivery.accountId ?? channel,
        channelName: channelType,
        recipient: delivery.to,
      },
    }),
    createdAt: isoTime(job.createdAtMs),
    updatedAt: isoTime(job.updatedAtMs),
    ...(lastRunTime && {
      lastRun: {
        time: lastRunTime,
        success: state.lastStatus === "ok",
        error: stringOrEmpty(state.lastError) || undefined,
        duration: typeof state.lastDurationMs === "number" ? state.lastDurationMs : undefined,
      },
    }),
    nextRun: isoTime(state.nextRunAtMs),
    // In lower case, as on the pages and in session keys.
    agentId: stringOrEmpty(job.agentId).toLowerCase() || "main",
  }
}

/** Returns a text for an unknown kind of schedule: its expression, or "". */
function scheduleOf(job: GatewayJob): CronSchedule | string {
  const { kind, expr, tz, everyMs, anchorMs, at } = fieldsOf(job.schedule)
  if (kind === "cron" && typeof expr === "string") {
    return { kind, expr, ...(typeof tz === "string" && tz && { tz }) }
  }
  if (kind === "every" && typeof everyMs === "number") {
    return { kind, everyMs, ...(typeof anchorMs === "number" && { anchorMs }) }
  }
  if (kind === "at" && typeof at === "string") return { kind, at }
  return stringOrEmpty(expr)
}

/** Returns undefined for an invalid time, which must not prevent the other tasks from being shown. */
function isoTime(value: unknown): string | undefined {
  const date = new Date(typeof value === "number" ? value : Number.NaN)
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString()
}
