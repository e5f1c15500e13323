import { ChevronDown, ChevronRight } from "lucide-react"
import { useTranslation } from "react-i18next"
import { cx } from "../../ui/cx.ts"
import type { ToolCallGroup } from "../timeline/tool-groups.ts"
import { useItemExpandedOverride } from "./folds.ts"
import { toolsPerRow } from "./rows.ts"
import { AcpToolCallCard } from "./tool-card.tsx"

interface ToolGroupProps {
  group: ToolCallGroup
  /** The index of the first tool call in this row. */
  from: number
  isFolded: boolean
}

/** A row with some of the consecutive tool calls in a group. */
export function AcpToolCallGroup({ group, from, isFolded }: ToolGroupProps) {
  const { id, items } = group
  const tools = isFolded ? [] : items.slice(from, from + toolsPerRow)
  return (
    <>
      {from === 0 && <GroupHeading id={id} count={items.length} isFolded={isFolded} />}
      {tools.map(item => (
        <div
          key={item.id}
          data-acp-item-id={item.id}
          className={cx("border-line border-x border-b", item === items.at(-1) && "rounded-b-[10px]")}
        >
          <AcpToolCallCard item={item} grouped />
        </div>
      ))}
    </>
  )
}

function GroupHeading({ id, count, isFolded }: { id: string; count: number; isFolded: boolean }) {
  const { t } = useTranslation("chat")
  const [, setOpen] = useItemExpandedOverride(id)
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
        <span className="truncate">{t("acp.toolGroupSummary", { count })}</span>
      </button>
    </div>
  )
}
