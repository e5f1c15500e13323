import { Check, Circle, CircleDotDashed, ListTodo, type LucideIcon, X } from "lucide-react"
import { useTranslation } from "react-i18next"
import { Badge, type BadgeProps } from "../../ui/badge.tsx"
import { cx } from "../../ui/cx.ts"
import type { AcpPlanItem } from "../timeline/types.ts"

type Entry = Record<string, unknown>

const states: Record<string, { key: PlanText; tone: BadgeProps["tone"]; icon: LucideIcon; color: string }> = {
  in_progress: { key: "acp.running", tone: "accent", icon: CircleDotDashed, color: "text-accent" },
  pending: { key: "acp.pending", tone: "warn", icon: Circle, color: "text-faint" },
  completed: { key: "acp.completed", tone: "ok", icon: Check, color: "text-ok" },
  failed: { key: "acp.failed", tone: "danger", icon: X, color: "text-danger" },
  cancelled: { key: "acp.cancelled", tone: "danger", icon: X, color: "text-danger" },
}
type PlanText = "acp.running" | "acp.pending" | "acp.completed" | "acp.failed" | "acp.cancelled"

export function AcpPlanCard({ item }: { item: AcpPlanItem }) {
  const { t } = useTranslation("chat")
  return (
    <section data-testid="acp-plan-item" className="rounded-[10px] border border-line text-[13px]">
      <h2 className="flex h-[30px] items-center gap-2 border-line border-b px-3 text-[12px] text-faint">
        <ListTodo size={13} aria-hidden />
        {t("acp.plan")}
      </h2>
      <ol className="py-1">
        {item.entries.map((entry, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the entries have no other identity.
          <PlanEntry key={index} entry={(entry ?? {}) as Entry} />
        ))}
      </ol>
    </section>
  )
}

function PlanEntry({ entry }: { entry: Entry }) {
  const { t } = useTranslation("chat")
  const state = Object.hasOwn(states, String(entry.status)) ? states[String(entry.status)] : undefined
  const Icon = state?.icon ?? Circle
  return (
    <li className="flex items-start gap-2.5 px-3 py-1">
      <Icon size={13} aria-hidden className={cx("mt-[3.5px] shrink-0", state?.color ?? "text-faint")} />
      <span className={cx("min-w-0 flex-1 wrap-anywhere", entry.status === "completed" && "text-muted")}>
        {entryText(entry) ?? t("acp.plan")}
      </span>
      {state && <Badge tone={state.tone}>{t(state.key)}</Badge>}
    </li>
  )
}

const entryText = ({ content, title, description, text, message }: Entry) =>
  [content, title, description, text, message].find(
    value => typeof value === "string" && value.trim() !== "",
  ) as string | undefined
