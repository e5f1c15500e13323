import { useMemo, useReducer } from "react"
import { useTranslation } from "react-i18next"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { formatAttachmentSize } from "../../chat-view/file-size.ts"
import { Badge } from "../../ui/badge.tsx"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import { buildPreviewFile } from "../open-modes.ts"
import { useFileReload } from "../panel/use-file-reload.ts"
import { FilePreviewBody } from "../preview/file-preview-body.tsx"

interface SelectedFileProps {
  node: FileTreeNode
  isFresh: boolean
  /** How often the user has requested a reload. */
  reloadCount: number
}

/**
 * Shows the file that is selected in the tree. It is loaded again when it or an image in it has changed, or when the
 * user requests a reload.
 */
export function SelectedFile({ node, isFresh, reloadCount }: SelectedFileProps) {
  const { t } = useTranslation("chat")
  const { absPath, name, relPath, size, mtime } = node
  // A new object makes the preview load the file again.
  const [imageChanges, reload] = useReducer((count: number) => count + 1, 0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last three only trigger that.
  const file = useMemo(
    () => buildPreviewFile(absPath, name, size),
    [absPath, name, size, mtime, reloadCount, imageChanges],
  )
  // After each reply there is a new tree, with a new node.
  useFileReload(file, node, reload)
  const path = escapeHidden(relPath)
  return (
    <div className="flex min-w-0 flex-1 flex-col bg-surface">
      <header className="flex h-[34px] shrink-0 items-center gap-2 border-line border-b px-[12px]">
        <FileTypeIcon {...file} className="shrink-0 text-muted" />
        <span title={path} className="min-w-0 flex-1 truncate font-mono text-[12px]">
          {path}
        </span>
        {isFresh && <Badge tone="accent">{t("workspace.freshBadge")}</Badge>}
        {!!size && <span className="shrink-0 text-[12px] text-faint">{formatAttachmentSize(size)}</span>}
      </header>
      <div className="min-h-0 flex-1">
        <FilePreviewBody file={file} mode="preview" place="workspace" hideHeader />
      </div>
    </div>
  )
}
