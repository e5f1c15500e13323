import type { CronDelivery, CronJobInput, CronJobView } from "../../../../common/host/cron.ts"

export interface TaskForm {
  name: string
  message: string
  agentId: string
  /** The cron expression of the chosen preset. Undefined while an existing task keeps its schedule. */
  preset?: string
  isCustom: boolean
  custom: string
  enabled: boolean
  delivery: Required<CronDelivery>
}

export function initialForm(job: CronJobView | undefined, currentAgentId: string): TaskForm {
  const { mode = "none", channel = "", to = "", accountId = "" } = job?.delivery ?? {}
  return {
    name: job?.name ?? "",
    message: job?.message ?? "",
    agentId: job?.agentId ?? currentAgentId,
    preset: job ? undefined : "0 9 * * *",
    isCustom: false,
    custom: "",
    enabled: job?.enabled ?? true,
    delivery: { mode, channel, to, accountId },
  }
}

/** Returns a cron expression, or undefined to keep the task's schedule, which can be of another kind. */
export const chosenSchedule = ({ isCustom, custom, preset }: TaskForm) => (isCustom ? custom : preset)

export function buildInput(form: TaskForm, delivery: CronDelivery): Partial<CronJobInput> {
  const { name, message, enabled, agentId } = form
  const schedule = chosenSchedule(form)
  return {
    name: name.trim(),
    message: message.trim(),
    ...(schedule !== undefined && { schedule }),
    delivery,
    enabled,
    agentId,
  }
}
