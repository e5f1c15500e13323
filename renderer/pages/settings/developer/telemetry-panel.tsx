import { memo, useMemo } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { clearUiTelemetry, type UiTelemetryEntry, useUiTelemetry } from "../../../core/ui-telemetry.ts"
import { Badge } from "../../../ui/badge.tsx"
import { Button } from "../../../ui/button.tsx"
import { copyText } from "../../../ui/copy-text.ts"
import { ProgramOutput } from "../program-output.tsx"
import { type EventSummary, summarizeTelemetry } from "./summarize-telemetry.ts"

export function TelemetryPanel() {
  const { t } = useTranslation(["settings", "common"])
  const entries = useUiTelemetry(telemetry => telemetry.entries)
  const { errorCount, slowCount, events } = useMemo(() => summarizeTelemetry(entries), [entries])
  const copy = () =>
    copyText(
      entries.map(entry => JSON.stringify(entry)).join("\n"),
      t("developer.telemetryCopied"),
      error => `${t("common:status.error")}: ${error}`,
    )
  const clear = () => {
    clearUiTelemetry()
    toast.success(t("developer.telemetryCleared"))
  }
  return (
    <>
      <div className="flex items-center gap-2">
        <Badge>{`${t("developer.telemetryTotal")}: ${entries.length}`}</Badge>
        <Badge tone={errorCount ? "danger" : "neutral"}>
          {`${t("developer.telemetryErrors")}: ${errorCount}`}
        </Badge>
        <Badge>{`${t("developer.telemetrySlow")}: ${slowCount}`}</Badge>
        <div className="flex-1" />
        <Button variant="outline" size="sm" onClick={copy}>
          {t("common:actions.copy")}
        </Button>
        <Button variant="outline" size="sm" onClick={clear}>
          {t("common:actions.clear")}
        </Button>
      </div>
      <ProgramOutput aria-label={t("developer.telemetryViewer")} className="mt-2 max-h-[252px]">
        {events.length > 0 && (
          <>
            <h3 className="mb-1 font-sans text-[13px] text-ink">{t("developer.telemetryAggregated")}</h3>
            {events.map(summary => (
              <EventLine key={summary.event} {...summary} />
            ))}
          </>
        )}
        {entries.length ? (
          entries.toReversed().map(entry => <Entry key={entry.id} {...entry} />)
        ) : (
          <p>{t("developer.telemetryEmpty")}</p>
        )}
      </ProgramOutput>
    </>
  )
}

const EventLine = ({ event, count, errorCount, slowCount, totalDuration, timedCount }: EventSummary) => (
  <div className="flex gap-4 whitespace-nowrap">
    <span title={event} className="min-w-0 flex-1 truncate text-ink">
      {event}
    </span>
    <span className="w-[6ch]">n={count}</span>
    <span className="w-[11ch]">avg={timedCount ? Math.round(totalDuration / timedCount) : 0}ms</span>
    <span className="w-[8ch]">slow={slowCount}</span>
    <span className="w-[7ch] text-right">err={errorCount}</span>
  </div>
)

const Entry = memo(({ event, ts, count, payload }: UiTelemetryEntry) => (
  <div className="mt-2.5 border-line border-t pt-2">
    <div className="flex justify-between gap-4">
      <span className="min-w-0 text-ink">{event}</span>
      {ts}
    </div>
    {JSON.stringify({ count, ...payload }, null, 2)}
  </div>
))
