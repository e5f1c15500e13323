import { Trash2 } from "lucide-react"
import { memo } from "react"
import { useTranslation } from "react-i18next"
import { agentIdFromSessionKey } from "../../../common/session-keys.ts"
import { Badge } from "../../ui/badge.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { CollapsibleHeading } from "./collapsible-heading.tsx"
import type { HistoryBlock, HistoryRow } from "./history.ts"
import type { HistoryBucket } from "./history-buckets.ts"
import { SessionRows, type SessionRowsProps } from "./session-rows.tsx"
import { WaitingMark } from "./waiting-mark.tsx"

interface WorkspaceSessionGroupProps extends Omit<SessionRowsProps, "rows" | "agentOf"> {
  block: HistoryBlock
  open: boolean
  openBuckets: Record<HistoryBucket, boolean>
  unavailable: boolean
  agentNames: Record<string, string>
}

const holds = (rows: readonly HistoryRow[], key: string) => rows.some(row => row.key === key)

export const WorkspaceSessionGroup = memo(function WorkspaceSessionGroup(props: WorkspaceSessionGroupProps) {
  const { block, open, openBuckets, unavailable, agentNames, ...list } = props
  const { actions } = list
  const { t } = useTranslation("chat")
  const { path, label } = block
  const id = encodeURIComponent(path.toWellFormed())
  const agentOf = (sessionKey: string) => {
    const agentId = agentIdFromSessionKey(sessionKey)
    return agentNames[agentId] || agentId
  }

  return (
    <section data-testid={`workspace-session-group-${id}`} className="pb-2">
      <div data-entry className="flex items-center gap-0.5">
        <CollapsibleHeading
          open={open}
          onToggle={() => actions.toggleWorkspace(path)}
          data-testid={`workspace-session-group-toggle-${id}`}
          className="h-[25px] gap-1.5 text-[12px] text-muted hover:text-ink"
        >
          <span className="truncate" title={path}>
            {label}
          </span>
          {!open && <WaitingMark includesChat={key => block.buckets.some(({ rows }) => holds(rows, key))} />}
          {unavailable && (
            <span data-testid={`workspace-session-group-unavailable-${id}`} className="flex min-w-0 shrink-0">
              <Badge tone="warn">{t("sessionList.workspaceUnavailableBadge")}</Badge>
            </span>
          )}
          <span className="ml-auto pl-1 text-[11px] text-faint tabular-nums">{block.count}</span>
        </CollapsibleHeading>
        {unavailable && (
          <IconButton
            small
            icon={Trash2}
            className="mr-[5px]"
            tabIndex={-1}
            label={t("sessionList.deleteWorkspace", { workspace: label })}
            data-testid={`workspace-session-group-delete-${id}`}
            onClick={() => actions.askToDeleteWorkspace({ path, label })}
          />
        )}
      </div>
      {open &&
        block.buckets.map(({ bucket, rows }) => (
          <div key={bucket} data-testid={`session-bucket-${bucket}`}>
            <div data-entry className="flex">
              <CollapsibleHeading
                open={openBuckets[bucket]}
                onToggle={() => actions.toggleBucket(bucket)}
                data-testid={`session-bucket-toggle-${bucket}`}
                className="h-[22px] flex-row-reverse justify-end gap-0.5 text-[11px] text-faint hover:text-muted"
              >
                {t(`historyBuckets.${bucket}`)}
                {!openBuckets[bucket] && <WaitingMark includesChat={key => holds(rows, key)} />}
              </CollapsibleHeading>
            </div>
            {openBuckets[bucket] && <SessionRows {...list} rows={rows} agentOf={agentOf} />}
          </div>
        ))}
    </section>
  )
})
