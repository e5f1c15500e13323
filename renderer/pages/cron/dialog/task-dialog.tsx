import { useId } from "react"
import { useTranslation } from "react-i18next"
import type { CronJobInput, CronJobView } from "../../../../common/host/cron.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { Button } from "../../../ui/button.tsx"
import { Dialog } from "../../../ui/dialog.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input, Textarea } from "../../../ui/input.tsx"
import { Select } from "../../../ui/select.tsx"
import { Switch } from "../../../ui/switch.tsx"
import { WorkingButton } from "../../../ui/working-button.tsx"
import type { DeliveryChannel } from "../delivery-channels.ts"
import { DeliverySection } from "./delivery-section.tsx"
import { ScheduleField } from "./schedule-field.tsx"
import { useTaskForm } from "./use-task-form.ts"

interface CronTaskDialogProps {
  open: boolean
  /** Undefined to create a task. */
  job?: CronJobView
  channels: DeliveryChannel[]
  /** Set while the gateway isn't running, since nothing can be saved then. */
  disabled: boolean
  onClose: () => void
  onSave: (input: Partial<CronJobInput>) => Promise<void>
}

export function CronTaskDialog({ open, job, channels, disabled, onClose, onSave }: CronTaskDialogProps) {
  const { t } = useTranslation(["cron", "common"])
  const task = useTaskForm({ job, channels, save: onSave, onSaved: onClose })
  const { form, change, faultOf } = task
  const agentOptions = useAgentOptions(form.agentId)
  const [formId, switchId] = [useId(), useId()]
  return (
    <Dialog
      open={open}
      onClose={onClose}
      ignoresOutsideClick
      hasFixedTop
      width="lg"
      title={t(job ? "dialog.editTitle" : "dialog.createTitle")}
      description={t("dialog.description")}
      data-testid="cron-task-dialog"
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {t("dialog.cancel")}
          </Button>
          <WorkingButton
            type="submit"
            form={formId}
            disabled={disabled}
            work={task.isSaving && t("common:status.saving")}
          >
            {t(job ? "dialog.saveChanges" : "dialog.createTitle")}
          </WorkingButton>
        </>
      }
    >
      <form
        id={formId}
        noValidate
        className="grid grid-cols-2 gap-4"
        onSubmit={event => {
          event.preventDefault()
          task.submit()
        }}
      >
        <div className="flex min-w-0 flex-col gap-3.5">
          <Field label={t("dialog.taskName")} {...faultOf("name")}>
            {control => (
              <Input
                {...control}
                placeholder={t("dialog.taskNamePlaceholder")}
                value={form.name}
                onChange={event => change({ name: event.target.value })}
              />
            )}
          </Field>
          <Field label={t("dialog.message")} help={t("dialog.runsFreely")} {...faultOf("message")}>
            {control => (
              <Textarea
                {...control}
                placeholder={t("dialog.messagePlaceholder")}
                value={form.message}
                onChange={event => change({ message: event.target.value })}
              />
            )}
          </Field>
          <Field label={t("dialog.agent")}>
            {control => (
              <Select
                {...control}
                options={agentOptions}
                value={form.agentId}
                onChange={agentId => change({ agentId })}
              />
            )}
          </Field>
        </div>
        <ScheduleField form={form} fault={faultOf("schedule")} onChange={change} current={job?.schedule} />
        <DeliverySection
          delivery={form.delivery}
          choice={task.choice}
          faultOf={faultOf}
          onChange={task.changeDelivery}
        />
        <div className="col-span-2 flex items-center justify-between gap-4 border-t border-line pt-3.5">
          <div>
            <div id={switchId} className="text-[13px] font-medium">
              {t("dialog.enableImmediately")}
            </div>
            <div className="mt-0.5 text-[13px] text-muted">{t("dialog.enableImmediatelyDesc")}</div>
          </div>
          <Switch
            checked={form.enabled}
            onChange={enabled => change({ enabled })}
            aria-labelledby={switchId}
          />
        </div>
      </form>
    </Dialog>
  )
}

/** Returns the agents as options. A deleted agent is listed by its id while it is chosen. */
function useAgentOptions(agentId: string) {
  const agents = useAgentsStore(store => store.agents)
  const options = agents.map(({ id, name }) => ({ value: id, label: name }))
  return agents.some(({ id }) => id === agentId) ? options : [...options, { value: agentId, label: agentId }]
}
