import type { TFunction } from "i18next"
import type { ChatAdmission } from "../../common/chat-admission.ts"
import { translateMessage } from "../core/translate-message.ts"

const reasons = {
  no_effective_progress: "admission.noEffectiveProgress",
  time_budget_exceeded: "admission.timeBudgetExceeded",
  gateway_interrupted: "admission.gatewayInterrupted",
  user_cancelled: "admission.userCancelled",
} as const

export function admissionText({ reason, state, waitReason }: ChatAdmission, t: TFunction<"chat">): string {
  if (waitReason) return t("admission.waits", { reason: translateMessage(waitReason) })
  return reason && reason in reasons ? t(reasons[reason as keyof typeof reasons]) : t(`admission.${state}`)
}

/** Whether an admission only says that the agent is about to reply. It soon disappears. */
export const isPassingAdmission = ({ state }: ChatAdmission) =>
  state === "accepted" || state === "queued" || state === "running"
