import { ChevronDown, ChevronRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import type { ToolCallGroup } from "../timeline/tool-groups.ts"
import { useOpenWish } from "./folds.ts"

/** The heading of several tool calls in a row. Open, they follow it as rows of their own. */
export function AcpToolCallGroup({ group, isFolded }: { group: ToolCallGroup; isFolded: boolean }) {
  const { t } = useTranslation("chat")
  const [, setOpen] = useOpenWish(group.id)
  const Chevron = isFolded ? ChevronRight : ChevronDown
  return (
    <div
      data-testid="acp-tool-calls-group"
      data-collapsed={isFolded}
      className={cx("border border-line", isFolded ? "rounded-[10px]" : "rounded-t-[10px]")}
    >
      <button
        type="button"
        data-testid={isFolded ? undefined : "acp-tool-calls-group-collapse"}
        aria-expanded={!isFolded}
        aria-label={isFolded ? t("acp.expandToolGroup") : t("acp.collapseToolGroup")}
        onClick={() => setOpen(isFolded)}
        className="flex h-[28px] w-full items-center gap-2 rounded-[inherit] px-3 text-[12px] text-faint -outline-offset-2 hover:text-ink"
      >
        <Chevron size={13} aria-hidden className="shrink-0" />
        {t("acp.toolGroupSummary", { count: group.items.length })}
      </button>
    </div>
  )
}
