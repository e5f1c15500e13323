import type { ChatAdmission } from "../../../common/chat-admission.ts"
import { isPlainObject } from "../../../common/plain-object.ts"

const states = new Set<unknown>(["accepted", "queued", "running", "completed", "failed", "cancelled"])
const reasons = new Set<unknown>([
  undefined,
  "no_effective_progress",
  "time_budget_exceeded",
  "user_cancelled",
  "gateway_interrupted",
  "queued_behind_active_work",
])

const isText = (value: unknown) => typeof value === "string" && value !== ""
const isCount = (value: unknown, least: number) => Number.isInteger(value) && (value as number) >= least

export function parseChatAdmission(value: unknown): ChatAdmission | undefined {
  if (!isPlainObject(value)) return undefined
  const valid =
    isText(value.idempotencyKey) &&
    isText(value.runId) &&
    isText(value.sessionKey) &&
    states.has(value.state) &&
    isCount(value.sequence, 1) &&
    isCount(value.acceptedAt, 0) &&
    isCount(value.updatedAt, 0) &&
    reasons.has(value.reason)
  return valid ? (value as unknown as ChatAdmission) : undefined
}
