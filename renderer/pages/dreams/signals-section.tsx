/*
 * Renders one section with the storage mode and time zone, an error from the status if there is
 * one, and a short list of signals. Everything is derived from the `status` prop on each render,
 * so no state is kept here. A null status gives the texts for a missing storage mode and an empty
 * list.
 */
import { useTranslation } from "react-i18next"
import { Badge } from "../../ui/badge.tsx"
import { Section } from "../../ui/section.tsx"
import type { MemorySignal, MemoryStatus } from "./memory-status.ts"
import { OriginLine } from "./origin-line.tsx"

const maxSignals = 6

/** Lists notes that may be worth storing for good, and those that are already. */
export function SignalsSection({ status }: { status: MemoryStatus | null }) {
  const { t } = useTranslation("dreams", { keyPrefix: "signals" })
  const { shortTermEntries = [], promotedEntries = [], storageMode, timezone } = status ?? {}
  // Short-term entries fill the list first: with 4 of them and 5 promoted ones, all 4 and the
  // first 2 promoted ones appear. With 6 or more, no promoted entry is shown.
  const signals = [...shortTermEntries, ...promotedEntries].slice(0, maxSignals)
  const fault = status?.storeError || status?.phaseSignalError
  const storage = storageMode ? t("storageMode", { mode: storageMode }) : t("noStorageMode")
  return (
    <Section title={t("title")}>
      <OriginLine text={[storage, timezone].filter(Boolean).join(" · ")} />
      {fault && (
        <div className="p-2.5">
          <p className="rounded-lg bg-danger-soft px-2.5 py-1.5 text-[13px] text-danger wrap-anywhere">
            {fault}
          </p>
        </div>
      )}
      {signals.map((signal, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a signal may have no name of its own.
        <Signal key={index} signal={signal} />
      ))}
      {signals.length === 0 && <p className="p-3.5 text-[13px] text-muted">{t("empty")}</p>}
    </Section>
  )
}

/**
 * A total of 0 is shown as 0, since `??` moves on to the phase hits only if the total is missing.
 * A start line of 0, however, is left out like a missing one.
 */
function Signal({ signal }: { signal: MemorySignal }) {
  const { t } = useTranslation("dreams", { keyPrefix: "signals" })
  const { path, key, startLine, totalSignalCount, phaseHitCount, snippet } = signal
  return (
    <div className="px-3.5 py-2.5">
      <div className="flex items-center justify-between gap-3">
        <span className="truncate text-[12px] text-muted">
          {path || key || t("unknownSource")}
          {startLine ? `:${startLine}` : ""}
        </span>
        <Badge>{totalSignalCount ?? phaseHitCount ?? 0}</Badge>
      </div>
      <p className={snippet ? "mt-0.5 wrap-anywhere" : "mt-0.5 text-muted"}>{snippet || t("noSnippet")}</p>
    </div>
  )
}
