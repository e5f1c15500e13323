import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { useChatStore } from "../../chat-state/use-chat-store.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { goTo } from "../go-to.ts"
import { focusAfter } from "./focus-after.ts"
import type { SessionToDelete } from "./history-actions.ts"
import { findRow } from "./session-row.tsx"

interface DeleteSessionDialogProps {
  session: SessionToDelete | null
  onClose: () => void
}

export function DeleteSessionDialog({ session, onClose }: DeleteSessionDialogProps) {
  const { t } = useTranslation("common")

  const confirm = async () => {
    if (!session) return
    const focusNext = focusAfter(findRow(session.key)?.parentElement)
    const { currentSessionKey, deleteSession } = useChatStore.getState()
    const { error } = await deleteSession(session.key)
    if (error) toast.error(error)
    if (session.key === currentSessionKey) goTo("/")
    flushSync(onClose)
    focusNext()
  }

  return (
    <ConfirmDialog
      open={session !== null}
      variant="destructive"
      title={t("actions.confirm")}
      message={t("sidebar.deleteSessionConfirm", { label: session?.label })}
      confirmLabel={t("actions.delete")}
      cancelLabel={t("actions.cancel")}
      onConfirm={confirm}
      onCancel={onClose}
    />
  )
}
