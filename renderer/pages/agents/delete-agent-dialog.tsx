/*
 * Asks for confirmation, then deletes an agent together with its chat sessions. Errors aren't
 * caught in `confirm` but left to the confirmation dialog, which gets a handler that shows them.
 */
import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import type { AgentRecord } from "../../../common/host/agents.ts"
import { removeAgentSessions } from "../../chat-state/sessions/delete-sessions.ts"
import { errorMessage } from "../../core/errors.ts"
import { useAgentsStore } from "../../core/stores/agents.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"

interface DeleteAgentDialogProps {
  agent: AgentRecord | null
  onClose: () => void
  /** Called after the dialog has closed, to move the focus: the button that opened the dialog is gone with its card. */
  onDeleted: () => void
}

export function DeleteAgentDialog({ agent, onClose, onDeleted }: DeleteAgentDialogProps) {
  const { t } = useTranslation(["agents", "common"])
  const confirm = async () => {
    // The component stays mounted without an agent, so the type allows null here.
    if (!agent) return
    // Must come first: if it rejects, the sessions stay, no success is reported, and `onClose`
    // isn't called.
    await useAgentsStore.getState().deleteAgent(agent.id)
    removeAgentSessions(agent.id)
    toast.success(t("toast.agentDeleted"))
    // React would otherwise delay the update, and `onDeleted` would move the focus while the
    // dialog is still open.
    flushSync(onClose)
    onDeleted()
  }
  return (
    <ConfirmDialog
      open={agent !== null}
      variant="destructive"
      title={t("deleteDialog.title")}
      message={t("deleteDialog.message", { name: agent?.name })}
      confirmLabel={t("common:actions.delete")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={confirm}
      onCancel={onClose}
      onError={error => toast.error(t("toast.agentDeleteFailed", { error: errorMessage(error) }))}
    />
  )
}
