import { ShieldQuestion } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Badge } from "../../ui/badge.tsx"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import type { AcpPermissionItem } from "../timeline/types.ts"
import { showHidden } from "./hidden-characters.ts"

const states = {
  pending: { key: "acp.pending", tone: "warn" },
  selected: { key: "acp.completed", tone: "ok" },
  cancelled: { key: "acp.cancelled", tone: "danger" },
} as const

interface PermissionCardProps {
  item: AcpPermissionItem
  onSelect?: (requestId: string, optionId: string) => void
}

/** A question that the agent waits for. It stays in the transcript when it is answered. */
export function AcpPermissionCard({ item, onSelect }: PermissionCardProps) {
  const { t } = useTranslation("chat")
  const { status, requestId, options, answering } = item
  const isOpen = status === "pending"
  const state = states[status]
  return (
    <section
      data-testid="acp-permission-card"
      aria-label={`${t("acp.permission")}: ${item.title}`}
      className={cx(
        "rounded-[10px] border border-line px-[12px] py-[10px] text-[13px]",
        isOpen && "bg-warn-soft",
      )}
    >
      <div className="flex items-start gap-2">
        <ShieldQuestion
          size={16}
          aria-hidden
          className={cx("mt-[2px] shrink-0", isOpen ? "text-warn" : "text-faint")}
        />
        <p className="min-w-0 flex-1 wrap-anywhere">
          <span className="text-muted">{t("acp.permission")}</span>{" "}
          <span className={cx("whitespace-pre-wrap", isOpen && "font-medium")}>{showHidden(item.title)}</span>
        </p>
        <Badge tone={state.tone}>{t(state.key)}</Badge>
      </div>
      {options.length > 0 && (
        <div className="mt-2.5 flex flex-wrap gap-1.5">
          {options.map(({ optionId, name, kind }) => (
            <Button
              key={optionId}
              size="sm"
              variant={isOpen && !kind.startsWith("reject") ? "primary" : "outline"}
              disabled={!isOpen || answering || !onSelect}
              onClick={() => onSelect?.(requestId, optionId)}
              className="max-w-full"
            >
              <span className="truncate">{name}</span>
            </Button>
          ))}
        </div>
      )}
    </section>
  )
}
