import { useTranslation } from "react-i18next"
import type { CronJobView } from "../../../../common/host/cron.ts"
import { ChoiceCards } from "../../../ui/choice-cards.tsx"
import { Field } from "../../../ui/field.tsx"
import { Input } from "../../../ui/input.tsx"
import { LinkButton } from "../../../ui/link-button.tsx"
import type { FieldError } from "../../../ui/use-form-errors.ts"
import { formatCronSchedule } from "../schedule/describe.ts"
import { getScheduleExpression } from "../schedule/expression.ts"
import { previewNextRun } from "../schedule/next-run.ts"
import { cronSchedulePresets, findPreset } from "../schedule/presets.ts"
import { useNow } from "../use-now.ts"
import { chosenSchedule, type TaskForm } from "./task-form.ts"

interface ScheduleFieldProps {
  form: TaskForm
  fault: FieldError
  onChange: (fields: Partial<TaskForm>) => void
  /** The task's stored schedule. Undefined for a new task. */
  current?: CronJobView["schedule"]
}

export function ScheduleField({ form, fault, onChange, current }: ScheduleFieldProps) {
  const { t } = useTranslation("cron")
  const { isCustom, custom } = form
  const expression = chosenSchedule(form) ?? (current && getScheduleExpression(current)) ?? ""
  return (
    <div className="flex min-w-0 flex-col">
      <Field label={t("dialog.schedule")} {...fault} className="min-h-[191px]">
        {control =>
          isCustom ? (
            <Input
              {...control}
              autoFocus
              placeholder={t("dialog.cronPlaceholder")}
              value={custom}
              onChange={event => onChange({ custom: event.target.value })}
            />
          ) : (
            <ChoiceCards
              aria-labelledby={control["aria-labelledby"]}
              className="grid-cols-2"
              options={cronSchedulePresets.map(({ key, expression }) => ({
                value: expression as string,
                label: t(`presets.${key}`),
              }))}
              value={findPreset(expression)?.expression ?? null}
              onChange={preset => onChange({ preset })}
            />
          )
        }
      </Field>
      <div className="mt-auto flex min-h-[30px] items-center justify-between gap-3 text-[13px] text-muted">
        <NextRun expression={expression} current={chosenSchedule(form) === undefined ? current : undefined} />
        <LinkButton className="shrink-0" onClick={() => onChange({ isCustom: !isCustom })}>
          {t(isCustom ? "dialog.usePresets" : "dialog.useCustomCron")}
        </LinkButton>
      </div>
    </div>
  )
}

/**
 * Shows when the schedule runs next. If only the gateway can calculate that, shows a description of the stored
 * schedule, or an example of an expression.
 */
function NextRun({ expression, current }: { expression: string; current?: CronJobView["schedule"] }) {
  const { t } = useTranslation("cron")
  const next = previewNextRun(expression, new Date(useNow()))
  if (next) return `${t("card.next")}: ${next}`
  return current === undefined ? t("dialog.cronPlaceholder") : formatCronSchedule(current)
}
