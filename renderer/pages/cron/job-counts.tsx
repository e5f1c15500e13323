import { useTranslation } from "react-i18next"
import type { CronJobView } from "../../../common/host/cron.ts"
import { cx } from "../../ui/cx.ts"

export function JobCounts({ jobs }: { jobs: CronJobView[] }) {
  const { t } = useTranslation("cron", { keyPrefix: "stats" })
  const active = jobs.filter(({ enabled }) => enabled).length
  const failed = jobs.filter(({ lastRun }) => lastRun && !lastRun.success).length
  return (
    <dl className="mb-[5px] grid grid-cols-4 max-page:grid-cols-2 divide-x divide-line rounded-xl border border-line bg-surface">
      <Count label={t("total")} value={jobs.length} />
      <Count label={t("active")} value={active} />
      <Count label={t("paused")} value={jobs.length - active} />
      <Count label={t("failed")} value={failed} isBad={failed > 0} />
    </dl>
  )
}

const Count = ({ label, value, isBad }: { label: string; value: number; isBad?: boolean }) => (
  <div className="flex h-[44px] min-w-0 flex-row-reverse items-center justify-end gap-[8px] px-[14px]">
    <dt className="overflow-hidden text-[13px] leading-4 text-muted">{label}</dt>
    <dd className={cx("font-semibold tabular-nums", isBad && "text-danger")}>{value}</dd>
  </div>
)
