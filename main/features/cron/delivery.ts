import { toGatewayChannelId } from "../../../common/channel-types.ts"
import type { CronDelivery } from "../../../common/host/cron.ts"
import { fieldsOf, isPlainObject, type JsonObject } from "../../../common/plain-object.ts"
import { stringOrEmpty, trimmedText } from "../../core/text-of.ts"

/**
 * Converts a complete delivery into the gateway's form. If it names no channel, the task's results stay in the
 * application.
 */
export function readDelivery(value: unknown): CronDelivery {
  if (!isPlainObject(value)) return { mode: "none" }
  const channel = toGatewayChannelId(stringOrEmpty(value.channel).trim())
  const to = trimmedText(value.to)
  const accountId = trimmedText(value.accountId)
  if (value.mode === "announce" && !channel) return { mode: "none" }
  return {
    mode: value.mode === "announce" ? "announce" : "none",
    ...(channel && { channel }),
    ...(to && { to }),
    ...(accountId && { accountId }),
  }
}

/**
 * Converts the changed fields of a delivery. The gateway merges them with the stored ones: a missing field stays as it
 * is, and an empty text clears it.
 */
export function deliveryPatch(value: unknown): JsonObject {
  const delivery = fieldsOf(value)
  return {
    ...("mode" in delivery && { mode: stringOrEmpty(delivery.mode).trim() || "none" }),
    ...("channel" in delivery && { channel: toGatewayChannelId(stringOrEmpty(delivery.channel).trim()) }),
    ...("to" in delivery && { to: stringOrEmpty(delivery.to) }),
    ...("accountId" in delivery && { accountId: stringOrEmpty(delivery.accountId) }),
  }
}
