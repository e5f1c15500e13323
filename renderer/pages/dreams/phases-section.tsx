import { useTranslation } from "react-i18next"
import { Section } from "../../ui/section.tsx"
import { EnabledBadge } from "./enabled-badge.tsx"
import { formatDreamTime } from "./format-dream-time.ts"
import type { MemoryStatus } from "./memory-status.ts"

/** Lists the phases of the dreams with their schedules. */
export function PhasesSection({ phases }: Pick<MemoryStatus, "phases">) {
  const { t } = useTranslation("dreams", { keyPrefix: "phases" })
  return (
    <Section title={t("title")}>
      {(["light", "rem", "deep"] as const).map(name => {
        const { enabled, cron, nextRunAtMs } = phases?.[name] ?? {}
        return (
          <div key={name} className="px-3.5 py-2.5">
            <div className="flex items-center justify-between gap-2">
              <span className="font-medium">{t(name)}</span>
              <EnabledBadge enabled={enabled} />
            </div>
            <div className="mt-0.5 flex justify-between gap-2 text-[12px] text-muted tabular-nums">
              <span className={cron && "font-mono"}>{cron || t("noSchedule")}</span>
              <span>{formatDreamTime(nextRunAtMs)}</span>
            </div>
          </div>
        )
      })}
    </Section>
  )
}
