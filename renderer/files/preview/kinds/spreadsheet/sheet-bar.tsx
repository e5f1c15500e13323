import { ChevronLeft, ChevronRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../../../ui/cx.ts"
import { IconButton } from "../../../../ui/icon-button.tsx"
import { pageRows } from "./page-rows.ts"
import type { SheetSummary } from "./workbook.ts"

interface SheetBarProps {
  sheets: SheetSummary[]
  place: { sheet: number; page: number }
  onGo: (place: { sheet: number; page: number }) => void
}

/** Shows the workbook's sheets as tabs, and buttons for the pages of a long sheet. */
export function SheetBar({ sheets, place: { sheet, page }, onGo }: SheetBarProps) {
  const { t } = useTranslation("chat")
  const total = sheets[sheet]!.rowCount
  const pageCount = Math.max(1, Math.ceil(total / pageRows))
  const range = { from: page * pageRows + 1, to: Math.min(total, (page + 1) * pageRows), total }
  return (
    <footer className="flex h-[34px] shrink-0 items-center gap-2 border-line border-t px-[6px] text-[12px] text-muted">
      <div role="tablist" className="flex min-w-0 flex-1 gap-[2px] overflow-x-auto">
        {sheets.map(({ name }, index) => (
          <button
            key={name}
            type="button"
            role="tab"
            aria-selected={index === sheet}
            title={name}
            onClick={() => onGo({ sheet: index, page: 0 })}
            className={cx(
              "h-[24px] max-w-[220px] shrink-0 truncate rounded-md px-2 -outline-offset-2",
              index === sheet ? "bg-accent-soft text-ink" : "hover:bg-hover hover:text-ink",
            )}
          >
            {name || t("filePreview.sheet.unnamedSheet", { idx: index + 1 })}
          </button>
        ))}
      </div>
      {pageCount > 1 && (
        <div className="flex shrink-0 items-center gap-1">
          <IconButton
            small
            icon={ChevronLeft}
            label={t("filePreview.sheet.prevPage")}
            disabled={page === 0}
            onClick={() => onGo({ sheet, page: page - 1 })}
          />
          <span className="tabular-nums" aria-live="polite">
            {t("filePreview.sheet.rowRange", range)}
          </span>
          <IconButton
            small
            icon={ChevronRight}
            label={t("filePreview.sheet.nextPage")}
            disabled={page === pageCount - 1}
            onClick={() => onGo({ sheet, page: page + 1 })}
          />
        </div>
      )}
    </footer>
  )
}
