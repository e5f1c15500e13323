import { Diff } from "lucide-react"
import { useTranslation } from "react-i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { LazyRows } from "../../chat-view/lazy-rows.tsx"
import { LineCounts } from "../../chat-view/line-counts.tsx"
import { useArtifactPanelStore } from "../../files/artifact-panel-store.ts"
import { fileTypeFields } from "../../files/file-types.ts"
import { buildWorkspacePreviewFile } from "../../files/open-modes.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { PathText } from "../../ui/path-text.tsx"
import type { TurnFileSummary } from "../timeline/file-activity/types.ts"
import { FileCardFrame } from "./file-card-frame.tsx"

interface FileActivityProps {
  summaries: readonly TurnFileSummary[]
  workspaceRoot: string
}

/** The files that a turn created, changed or deleted. */
export const AcpTurnFileActivity = ({ summaries, workspaceRoot }: FileActivityProps) =>
  summaries.length > 0 && (
    <LazyRows
      data-testid="acp-turn-file-activity"
      items={summaries}
      rowHeight={34}
      placeholderOf={({ relativePath }) => escapeHidden(relativePath)}
    >
      {summary => <FileRow key={summary.relativePath} summary={summary} workspaceRoot={workspaceRoot} />}
    </LazyRows>
  )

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
            {added !== null && removed !== null && <LineCounts added={added} removed={removed} />}
          </Button>
        }
      >
        <FileTypeIcon {...fileTypeFields(path)} className="shrink-0 text-faint" />
        <PathText path={escapeHidden(path)} />
        <span className={cx("shrink-0 text-[12px] text-faint", !isDeleted && "@max-[340px]:hidden")}>
          {actionText}
        </span>
      </FileCardFrame>
    </div>
  )
}
