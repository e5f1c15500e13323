import { Eye, EyeOff, FolderOpen, RefreshCw } from "lucide-react"
import { useMemo, useState } from "react"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { FileTreeNode } from "../../../common/file-refs.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { cx } from "../../ui/cx.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { EmptyMessage } from "../empty-message.tsx"
import { Loading } from "../preview/loading.tsx"
import { SelectedFile } from "./selected-file.tsx"
import { Tree } from "./tree.tsx"
import { useExpandedFolders } from "./use-expanded-folders.ts"
import { useTree } from "./use-tree.ts"
import { findNode, visibleRows } from "./visible-rows.ts"

interface WorkspaceBrowserProps {
  /** Provides the workspace's path and label if they aren't passed. */
  agent?: { workspace?: string; name?: string } | null
  workspacePath?: string
  workspaceLabel?: string
  /** Epoch milliseconds. Files that were written since then are marked. */
  runStartedAt?: number | null
  /** A new value reloads the folder. */
  refreshSignal?: unknown
  /** Set in the panel, where there is less space. The application shows the browser nowhere else today. */
  compact?: boolean
}

/** Shows the files of the chat's folder, and beside them the selected one. */
export function WorkspaceBrowser({
  agent,
  workspacePath,
  workspaceLabel,
  runStartedAt,
  refreshSignal,
  compact = false,
}: WorkspaceBrowserProps) {
  const { t } = useTranslation("chat")
  const root = workspacePath || agent?.workspace || ""
  const label = workspaceLabel || agent?.name
  const [showsHidden, setShowsHidden] = useState(false)
  const [reloadCount, setReloads] = useState(0)
  const [selected, setSelected] = useState<{ root: string; relPath: string }>()
  const { tree, isLoading } = useTree({ root, showsHidden, reloadCount, runStartedAt, refreshSignal })
  const folders = useExpandedFolders(tree?.root)

  const rows = useMemo(() => tree?.root && visibleRows(tree.root, folders.expanded), [tree, folders.expanded])
  const relPath = selected?.root === root ? selected.relPath : undefined
  const file = tree?.root && relPath !== undefined ? findNode(tree.root, relPath) : undefined
  const isFresh = ({ mtime }: FileTreeNode) =>
    typeof runStartedAt === "number" && mtime !== undefined && mtime >= runStartedAt

  return (
    <div className="flex h-full flex-col">
      <header className="flex h-[34px] shrink-0 items-center gap-[2px] border-line border-b pr-[8px] pl-[12px]">
        <h2 className="min-w-0 flex-1 truncate text-[12px] text-muted">
          {[t("workspace.title"), label].filter(Boolean).join(" · ")}
        </h2>
        <IconButton
          small
          icon={showsHidden ? EyeOff : Eye}
          label={t(showsHidden ? "workspace.actions.hideHidden" : "workspace.actions.showHidden")}
          onClick={() => setShowsHidden(!showsHidden)}
        />
        <IconButton
          small
          icon={RefreshCw}
          label={t("workspace.actions.refresh")}
          disabled={isLoading}
          className={cx(isLoading && "[&_svg]:animate-spin")}
          onClick={() => setReloads(reloadCount + 1)}
        />
        <IconButton
          small
          icon={FolderOpen}
          label={t("workspace.actions.openRootInFinder")}
          disabled={!root}
          onClick={() =>
            openFolder(root).catch(() => toast.error(t("filePreview.errors.openInFinderFailed")))
          }
        />
      </header>
      <div className="flex min-h-0 flex-1">
        <div className={cx("max-w-[45%] shrink-0 border-line border-r", compact ? "w-[220px]" : "w-[280px]")}>
          {!tree && <Loading />}
          {tree?.error && (
            <EmptyMessage
              text={t(
                tree.error === "outsideSandbox" ? "filePreview.errors.outsideSandbox" : "workspace.empty",
              )}
            />
          )}
          {rows?.length === 0 && <EmptyMessage text={t("workspace.empty")} />}
          {!!rows?.length && (
            <Tree
              rows={rows}
              truncated={tree?.truncated}
              selected={relPath}
              isFresh={isFresh}
              onToggle={folders.toggle}
              onSelect={relPath => setSelected({ root, relPath })}
            />
          )}
        </div>
        {file ? (
          <SelectedFile node={file} isFresh={isFresh(file)} reloadCount={reloadCount} />
        ) : (
          <div className="min-w-0 flex-1 bg-surface">
            <EmptyMessage text={t("workspace.pickFile")} />
          </div>
        )}
      </div>
    </div>
  )
}

async function openFolder(path: string): Promise<void> {
  const error = await hostApi.shell.openPath(path)
  if (error) throw new Error(error)
}
