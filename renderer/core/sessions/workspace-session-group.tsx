import { Trash2 } from "lucide-react"
import { memo } from "react"
import { useTranslation } from "react-i18next"
import { agentIdFromSessionKey } from "../../../common/session-keys.ts"
import { Badge } from "../../ui/badge.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import type { HistoryBucket } from "./age.ts"
import { FoldHeading } from "./fold-heading.tsx"
import type { HistoryBlock } from "./history.ts"
import type { HistoryActions } from "./history-actions.ts"
import { SessionRow } from "./session-row.tsx"

interface WorkspaceSessionGroupProps {
  block: HistoryBlock
  open: boolean
  openBuckets: Record<HistoryBucket, boolean>
  unavailable: boolean
  agentNames: Record<string, string>
  /** The chat that is shown, and the one that is being renamed. */
  currentKey: string | null
  renamingKey: string | null
  actions: HistoryActions
}

export const WorkspaceSessionGroup = memo(function WorkspaceSessionGroup(props: WorkspaceSessionGroupProps) {
  const { block, open, openBuckets, unavailable, agentNames, currentKey, renamingKey, actions } = props
  const { t } = useTranslation("chat")
  const { path, label } = block
  const id = encodeURIComponent(path)
  const agentOf = (sessionKey: string) => {
    const agentId = agentIdFromSessionKey(sessionKey)
    return agentNames[agentId] || agentId
  }

  return (
    <section data-testid={`workspace-session-group-${id}`} className="pb-2">
      <div data-entry className="flex items-center gap-0.5">
        <FoldHeading
          open={open}
          onToggle={() => actions.toggleWorkspace(path)}
          data-testid={`workspace-session-group-toggle-${id}`}
          className="text-[12px] text-muted"
        >
          <span className="truncate" title={path}>
            {label}
          </span>
          {unavailable && (
            <span data-testid={`workspace-session-group-unavailable-${id}`} className="flex min-w-0 shrink-0">
              <Badge tone="warn">{t("sessionList.workspaceUnavailableBadge")}</Badge>
            </span>
          )}
          <span className="ml-auto pl-1 text-[11px] text-faint tabular-nums">{block.count}</span>
        </FoldHeading>
        {unavailable && (
          <IconButton
            small
            icon={Trash2}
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
              <FoldHeading
                open={openBuckets[bucket]}
                onToggle={() => actions.toggleBucket(bucket)}
                data-testid={`session-bucket-toggle-${bucket}`}
                className="text-[11px]"
              >
                {t(`historyBuckets.${bucket}`)}
              </FoldHeading>
            </div>
            {openBuckets[bucket] && (
              <ul>
                {rows.map(({ key, title }) => (
                  <SessionRow
                    key={key}
                    sessionKey={key}
                    title={title}
                    agent={agentOf(key)}
                    current={key === currentKey}
                    renaming={key === renamingKey}
                    actions={actions}
                  />
                ))}
              </ul>
            )}
          </div>
        ))}
    </section>
  )
})
