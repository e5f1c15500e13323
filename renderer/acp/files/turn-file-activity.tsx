import { Diff } from "lucide-react"
import { useRef } from "react"
import { useTranslation } from "react-i18next"
import { showHidden } from "../../../common/hidden-characters.ts"
import { fileTypeFields } from "../../files/file-types.ts"
import { buildWorkspacePreviewFile } from "../../files/open-modes.ts"
import { useArtifactPanelStore } from "../../files/store.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { useWasSeen } from "../../ui/use-was-seen.ts"
import type { TurnFileSummary } from "../timeline/file-activity/types.ts"
import { FileCardFrame } from "./file-card-frame.tsx"

interface FileActivityProps {
  summaries: readonly TurnFileSummary[]
  workspaceRoot: string
}

/** A turn can change hundreds of files: they are drawn in groups, each once it comes near the view. */
const filesPerGroup = 8
const rowHeight = 34

/** The files that a turn created, changed or deleted. */
export function AcpTurnFileActivity({ summaries, workspaceRoot }: FileActivityProps) {
  if (summaries.length === 0) return null
  const starts = summaries.flatMap((_, index) => (index % filesPerGroup === 0 ? [index] : []))
  return (
    <div
      data-testid="acp-turn-file-activity"
      className="divide-y divide-line rounded-[10px] border border-line bg-surface"
    >
      {starts.map(start => (
        <FileRows
          key={start}
          summaries={summaries.slice(start, start + filesPerGroup)}
          workspaceRoot={workspaceRoot}
          isDrawnAtOnce={start === 0}
        />
      ))}
    </div>
  )
}

function FileRows({
  summaries,
  workspaceRoot,
  isDrawnAtOnce,
}: FileActivityProps & { isDrawnAtOnce: boolean }) {
  const group = useRef<HTMLDivElement>(null)
  const wasSeen = useWasSeen(group, isDrawnAtOnce)
  const lines = summaries.length - 1
  return (
    <div
      ref={group}
      style={{ minHeight: summaries.length * rowHeight + lines }}
      className="divide-y divide-line"
    >
      {wasSeen &&
        summaries.map(summary => (
          <FileRow key={summary.relativePath} summary={summary} workspaceRoot={workspaceRoot} />
        ))}
    </div>
  )
}

function FileRow({ summary, workspaceRoot }: { summary: TurnFileSummary; workspaceRoot: string }) {
  const { t } = useTranslation("chat")
  const { relativePath: path, turnId, action, added, removed } = summary
  const panel = useArtifactPanelStore.getState()
  const showChanges = () => panel.openChanges({ relativePath: path, turnId })
  const ref = { workspaceRoot, relativePath: path }
  const previewTarget = buildWorkspacePreviewFile(ref)
  const actionText = t(`fileActivity.${action}`)
  const isDeleted = action === "deleted"
  return (
    <div data-testid="acp-file-summary-row">
      <FileCardFrame
        variant="grouped"
        primaryAriaLabel={t("fileActivity.fileButton", { action: actionText, path })}
        primaryTestId="acp-file-button"
        onPrimary={isDeleted ? showChanges : () => panel.openPreview(previewTarget)}
        openWith={isDeleted ? undefined : { target: { kind: "workspace", ref }, name: path, previewTarget }}
        trailing={
          <Button
            variant="ghost"
            size="sm"
            aria-label={t("fileActivity.changeRecord", { path })}
            onClick={showChanges}
            className={isDeleted ? "mr-1.5" : undefined}
          >
            <Diff size={14} aria-hidden />
            {added !== null && removed !== null && (
              <span className="flex gap-1.5 font-mono text-[12px] font-normal">
                <span className="text-ok">+{added}</span>
                <span className="text-danger">-{removed}</span>
              </span>
            )}
          </Button>
        }
      >
        <FileTypeIcon {...fileTypeFields(path)} className="shrink-0 text-faint" />
        <span className="truncate font-mono text-[12px]" title={path}>
          {showHidden(path)}
        </span>
        <span className={cx("shrink-0 text-[12px] text-faint", !isDeleted && "@max-[340px]:hidden")}>
          {actionText}
        </span>
      </FileCardFrame>
    </div>
  )
}
