import { useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { CronDelivery, CronJobInput, CronJobView } from "../../../../common/host/cron.ts"
import { useChatStore } from "../../../chat-state/use-chat-store.ts"
import { useFormErrors } from "../../../ui/use-form-errors.ts"
import { getChannelDisplayName } from "../../channels/channel-names.ts"
import type { DeliveryChannel } from "../delivery-channels.ts"
import { cronOfTime } from "../schedule/expression.ts"
import { type DeliveryChoice, resolveDelivery } from "./delivery-choice.ts"
import { buildInput, chosenSchedule, initialForm, type TaskForm } from "./task-form.ts"

/** All toasts of the form have the same id, so each attempt replaces the message of the last one. */
const toastId = "cron-task"

interface Options {
  job?: CronJobView
  channels: DeliveryChannel[]
  save: (input: Partial<CronJobInput>) => Promise<void>
  onSaved: () => void
}

export type FaultOf = ReturnType<typeof useTaskForm>["faultOf"]

export function useTaskForm({ job, channels, save, onSaved }: Options) {
  const { t } = useTranslation("cron", { keyPrefix: "toast" })
  const [form, setForm] = useState(() => initialForm(job, useChatStore.getState().currentAgentId))
  const [isSaving, setSaving] = useState(false)
  const choice = resolveDelivery(form.delivery, channels)

  const isDelivered = form.delivery.mode === "announce"
  const channelFault = () =>
    choice.channelType
      ? t("deliveryChannelUnsupported", { channel: getChannelDisplayName(choice.channelType) })
      : t("channelRequired")
  const scheduleFault = () => {
    const schedule = chosenSchedule(form)?.trim()
    const expression = schedule && cronOfTime(schedule)
    if (expression) return t("timeIsCron", { time: schedule, expression })
    return schedule === "" && t("scheduleRequired")
  }
  const faults = useFormErrors({
    name: !form.name.trim() && t("nameRequired"),
    message: !form.message.trim() && t("messageRequired"),
    schedule: scheduleFault(),
    channel: isDelivered && !choice.channel && channelFault(),
    target: isDelivered && !form.delivery.to.trim() && t("deliveryTargetRequired"),
  })

  const submit = async () => {
    if (isSaving) return
    const problem = faults.find()
    if (problem) {
      toast.error(problem, { id: toastId })
      return
    }
    setSaving(true)
    try {
      await save(buildInput(form, deliveryOf(form, choice)))
      onSaved()
      toast.success(t(job ? "updated" : "created"), { id: toastId })
    } catch (error) {
      toast.error(String(error), { id: toastId })
    }
    setSaving(false)
  }

  return {
    form,
    choice,
    faultOf: faults.of,
    isSaving,
    submit,
    change: (fields: Partial<TaskForm>) => setForm(now => ({ ...now, ...fields })),
    changeDelivery: (fields: Partial<TaskForm["delivery"]>) =>
      setForm(now => ({ ...now, delivery: { ...now.delivery, ...fields } })),
  }
}

/**
 * The account's id is included even if it is empty: the gateway merges the change, and would keep the account of the
 * previous channel.
 */
const deliveryOf = ({ delivery }: TaskForm, { channelType, accountId }: DeliveryChoice): CronDelivery =>
  delivery.mode === "none"
    ? { mode: "none" }
    : { mode: "announce", channel: channelType, accountId, to: delivery.to.trim() }
