import { useEffect } from "react"
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { useSettingsStore } from "../stores/settings.ts"
import { deleteUnavailableWorkspace } from "./delete-workspace.ts"
import { focusAfter } from "./focus-after.ts"
import { sessionKeysInWorkspace } from "./grouping.ts"
import type { WorkspaceToDelete } from "./history-actions.ts"

interface DeleteWorkspaceDialogProps {
  workspace: WorkspaceToDelete | null
  /** Whether the workspace's folder can be reached again, which closes the dialog. */
  isBack: boolean
  onClose: () => void
}

export function DeleteWorkspaceDialog({ workspace, isBack, onClose }: DeleteWorkspaceDialogProps) {
  const { t } = useTranslation(["chat", "common"])
  const sessions = useChatStore(chat => chat.sessions)
  const chatWorkspacePath = useSettingsStore(settings => settings.chatWorkspacePath)
  const count = workspace ? sessionKeysInWorkspace(sessions, workspace.path, chatWorkspacePath).length : 0
  useEffect(() => {
    if (isBack) onClose()
  }, [isBack, onClose])

  const confirm = async () => {
    if (!workspace) return
    const id = encodeURIComponent(workspace.path.toWellFormed())
    const focusNext = focusAfter(document.querySelector(`[data-testid="workspace-session-group-${id}"]`))
    const deleted = await deleteUnavailableWorkspace(workspace.path)
    flushSync(onClose)
    if (deleted) focusNext()
  }

  return (
    <ConfirmDialog
      open={workspace !== null}
      variant="destructive"
      title={t("sessionList.deleteWorkspaceTitle")}
      message={t("sessionList.deleteWorkspaceConfirm", { workspace: workspace?.label, count })}
      confirmLabel={t("sessionList.deleteWorkspaceConfirmAction")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={confirm}
      onCancel={onClose}
    />
  )
}
