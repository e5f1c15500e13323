import { Play, Trash2 } from "lucide-react"
import { memo, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { CronJobView } from "../../../common/host/cron.ts"
import { errorMessage } from "../../core/errors.ts"
import { translateMessage } from "../../core/translate-message.ts"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { Switch } from "../../ui/switch.tsx"
import { useCronStore } from "./cron-store.ts"
import type { DeliveryChannel } from "./delivery-channels.ts"
import { JobFacts } from "./job-facts.tsx"
import { reloadTasks } from "./reload-tasks.ts"
import { formatCronSchedule } from "./schedule/describe.ts"

interface CronJobCardProps {
  job: CronJobView
  channels: DeliveryChannel[]
  /** Set while the gateway isn't running: the task can be opened, but not changed. */
  disabled: boolean
  onEdit: (job: CronJobView) => void
  onDelete: (job: CronJobView) => void
}

/** The button in the title covers the whole card (`after:inset-0`). The other controls lie above it (`z-10`). */
export const CronJobCard = memo(function CronJobCard(props: CronJobCardProps) {
  const { job, channels, disabled, onEdit, onDelete } = props
  const { t } = useTranslation(["cron", "common"])
  const { id, name, message, enabled, schedule, lastRun } = job
  const { isRunning, isToggling, run, toggle } = useJobActions(job)
  const state = t(enabled ? "stats.active" : "stats.paused")
  return (
    <article
      data-testid={`cron-job-card-${id}`}
      className="group/card relative rounded-xl border border-line bg-surface px-[14px] py-[12px] transition-colors [contain-intrinsic-height:auto_70px] [content-visibility:auto] has-focus-visible:border-line-strong hover:border-line-strong"
    >
      <div className="flex items-center gap-[12px]">
        <span
          role="img"
          aria-label={state}
          title={state}
          className={cx(
            "relative z-10 size-[7px] shrink-0 rounded-full",
            enabled ? "bg-ok" : "bg-line-strong",
          )}
        />
        <h2 className="min-w-0 flex-1 truncate font-medium">
          <button
            type="button"
            data-testid={`cron-job-card-title-${id}`}
            onClick={() => onEdit(job)}
            className="max-w-full truncate align-top outline-none after:absolute after:inset-0 after:rounded-xl focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-accent"
          >
            {name}
          </button>
        </h2>
        <span className="max-w-[50%] truncate text-[13px] text-muted">{formatCronSchedule(schedule)}</span>
        <span className="relative z-10 flex">
          <Switch
            checked={enabled}
            busy={isToggling}
            disabled={disabled}
            onChange={toggle}
            aria-label={`${t("stats.active")}: ${name}`}
            data-testid={`cron-job-card-switch-${id}`}
          />
        </span>
      </div>
      <div className="mt-[3px] flex gap-[24px] pl-[19px]">
        <p className="line-clamp-2 min-w-0 flex-1 text-[13px] text-pretty text-muted wrap-anywhere">
          {message}
        </p>
        <div
          className={cx(
            "relative top-[3px] z-10 -mr-[6px] flex h-[20px] items-center gap-[2px] group-has-focus-visible/card:opacity-100 group-hover/card:opacity-100",
            !isRunning && "opacity-0",
          )}
        >
          <IconButton
            icon={Play}
            label={t("card.runNow")}
            busy={isRunning}
            disabled={disabled}
            onClick={run}
          />
          <IconButton
            icon={Trash2}
            label={t("common:actions.delete")}
            disabled={disabled}
            onClick={() => onDelete(job)}
          />
        </div>
      </div>
      <JobFacts job={job} channels={channels} />
      {lastRun && !lastRun.success && lastRun.error && (
        <p className="mt-2 ml-[19px] rounded-lg bg-danger-soft px-2.5 py-1.5 text-[13px] text-danger">
          <span className="line-clamp-2 wrap-anywhere">{translateMessage(lastRun.error)}</span>
        </p>
      )}
    </article>
  )
})

function useJobActions({ id }: CronJobView) {
  const { t } = useTranslation("cron", { keyPrefix: "toast" })
  const { triggerJob, toggleJob } = useCronStore.getState()
  const [isRunning, setRunning] = useState(false)
  const [isToggling, setToggling] = useState(false)

  const run = async () => {
    setRunning(true)
    try {
      await triggerJob(id)
      toast.success(t("triggered"))
    } catch (error) {
      toast.error(t("failedTrigger", { error: errorMessage(error) }))
    }
    setRunning(false)
  }
  const toggle = async (enabled: boolean) => {
    setToggling(true)
    try {
      await toggleJob(id, enabled)
      toast.success(t(enabled ? "enabled" : "paused"))
      // Only the gateway knows when the task runs next.
      if (enabled) reloadTasks()
    } catch {
      toast.error(t("failedUpdate"))
    }
    setToggling(false)
  }
  return { isRunning, isToggling, run, toggle }
}
