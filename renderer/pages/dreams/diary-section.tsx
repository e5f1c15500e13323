import { useMemo } from "react"
import { useTranslation } from "react-i18next"
import { Section } from "../../ui/section.tsx"
import { Spinner } from "../../ui/spinner.tsx"
import { OriginLine } from "./origin-line.tsx"
import { type DreamDiary, parseDreamDiary } from "./parse-diary.ts"

const maxEntries = 4

/** Shows the latest entries of the diary. The old ones stay while it is reloaded. */
export function DiarySection({ diary, isLoading }: { diary: DreamDiary | null; isLoading: boolean }) {
  const { t } = useTranslation("dreams", { keyPrefix: "diary" })
  const entries = useMemo(() => parseDreamDiary(diary?.content).slice(0, maxEntries), [diary])
  return (
    <Section title={t("title")}>
      <OriginLine text={diary && !diary.found ? t("notFound") : diary?.path || "DREAMS.md"} />
      {entries.map(({ id, date, summary }) => (
        <article key={id} className="p-3.5">
          <p className="text-[12px] text-muted tabular-nums">{date || t("undated")}</p>
          <p className="mt-1 leading-[21.6px] wrap-anywhere">{summary}</p>
        </article>
      ))}
      {entries.length === 0 && (
        <div className="flex min-h-[50px] items-center p-3.5 text-[13px] text-muted">
          {isLoading && !diary ? (
            <Spinner className="mx-auto" />
          ) : (
            <p data-testid="dreams-empty-diary">{t("empty")}</p>
          )}
        </div>
      )}
    </Section>
  )
}
