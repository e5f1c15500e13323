/*
 * Turns the gateway's raw notifications into checked skill approvals, and logs what became of
 * them. `parseSkillWorkshopApproval` rejects whatever lacks the fields needed to match an approval
 * to its tool call, so its callers can rely on them.
 */
import { isPlainObject } from "../../../common/plain-object.ts"
import { logger } from "../../core/logger.ts"
import { trimmedText } from "../../core/text-of.ts"

const decisions = ["allow-once", "allow-always", "deny"] as const
export type Decision = (typeof decisions)[number]

/** The gateway's question whether an agent may change a skill. */
export interface SkillWorkshopApproval {
  id: string
  title: string
  sessionKey: string
  toolCallId: string
  /**
   * Empty if the gateway sent no list or no known decision, which rules out automatic approval.
   */
  allowedDecisions: Decision[]
  expiresAtMs: number
}

/** Returns undefined for any other notification. */
export function parseSkillWorkshopApproval(notification: {
  method: string
  params?: unknown
}): SkillWorkshopApproval | undefined {
  const { method, params } = notification
  if (method !== "plugin.approval.requested" || !isPlainObject(params)) return undefined
  const { request, expiresAtMs } = params
  // Other plugins' approvals come with the same method, so the tool name tells them apart.
  if (!isPlainObject(request) || trimmedText(request.toolName) !== "skill_workshop") return undefined
  const [id, sessionKey, toolCallId] = [params.id, request.sessionKey, request.toolCallId].map(trimmedText)
  // `Number.isFinite` is false for anything but a number, including numeric strings, which is why
  // the cast below holds.
  if (!id || !sessionKey || !toolCallId || !Number.isFinite(expiresAtMs)) return undefined
  return {
    id,
    title: trimmedText(request.title) ?? "Skill Workshop approval",
    sessionKey,
    toolCallId,
    allowedDecisions: Array.isArray(request.allowedDecisions)
      ? request.allowedDecisions.filter(isDecision)
      : [],
    expiresAtMs: expiresAtMs as number,
  }
}

const isDecision = (value: unknown): value is Decision => decisions.includes(value as Decision)

export function logDecision(
  { id, sessionKey, toolCallId }: SkillWorkshopApproval,
  outcome: "auto_allowed" | "manual_forwarded" | "manual_resolved" | "rpc_failed" | "uncorrelated",
  decision?: string,
): void {
  // The `decision` field is left out entirely when there is none, instead of being logged as
  // undefined.
  const details = { approvalId: id, sessionKey, toolCallId, outcome, ...(decision && { decision }) }
  logger.info("[skill-workshop-approval]", details)
}
