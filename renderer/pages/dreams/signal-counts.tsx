/*
 * Renders a row of four memory figures, with 0 in place of any that the status lacks or while the
 * status is null.
 */
import { useTranslation } from "react-i18next"
import type { MemoryStatus } from "./memory-status.ts"

/**
 * Pairs a text key under `dreams:metrics` with the status field to read. The grid below has four
 * fixed columns, so a fifth pair would wrap onto a new row.
 */
const counts = [
  ["shortTerm", "shortTermCount"],
  ["grounded", "groundedSignalCount"],
  ["signals", "totalSignalCount"],
  ["promotedToday", "promotedToday"],
] as const

export function SignalCounts({ status }: { status: MemoryStatus | null }) {
  const { t } = useTranslation("dreams", { keyPrefix: "metrics" })
  return (
    <dl className="grid grid-cols-[repeat(4,minmax(min-content,1fr))] divide-x divide-line rounded-xl border border-line bg-surface">
      {counts.map(([name, field]) => (
        <div key={name} className="flex flex-col-reverse justify-end px-3.5 py-2.5">
          <dt className="text-pretty text-[13px] text-muted">{t(name)}</dt>
          <dd className="text-[18px] leading-6 font-semibold tabular-nums">{status?.[field] ?? 0}</dd>
        </div>
      ))}
    </dl>
  )
}
