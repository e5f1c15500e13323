import { flushSync } from "react-dom"
import { useTranslation } from "react-i18next"
import { toast } from "sonner"
import { parseModelRef, runtimeProviderKey } from "../../../../common/model-refs.ts"
import type { ProviderAccount } from "../../../../common/provider-account.ts"
import { errorMessage } from "../../../core/errors.ts"
import { useAgentsStore } from "../../../core/stores/agents.ts"
import { useProvidersStore } from "../../../core/stores/providers.ts"
import { ConfirmDialog } from "../../../ui/confirm-dialog.tsx"

interface DeleteAccountDialogProps {
  account: ProviderAccount | null
  onClose: () => void
  /** Called after the dialog has closed, to move the focus: the button that opened the dialog is gone with its row. */
  onDeleted: () => void
}

export function DeleteAccountDialog({ account, onClose, onDeleted }: DeleteAccountDialogProps) {
  const { t } = useTranslation(["settings", "common"])
  const agents = useAgentsStore(store => store.agents)
  const key = account && runtimeProviderKey(account)
  // Without the agents that use the default model: they continue with the next account's.
  const users = agents.filter(({ overrideModelRef }) => parseModelRef(overrideModelRef)?.providerKey === key)
  const names = users.map(({ name }) => name).join(", ")

  const remove = async () => {
    if (!account) return
    const { deleteAccount, defaultAccountId } = useProvidersStore.getState()
    await deleteAccount(account.id)
    const { defaultAccountId: next, accounts } = useProvidersStore.getState()
    const isHandedOver = next !== null && next !== defaultAccountId
    // The user should know which provider gets to read the chats from now on.
    const description = isHandedOver ? accounts.find(({ id }) => id === next)?.label : undefined
    toast.success(t(isHandedOver ? "aiProviders.toast.defaultUpdated" : "aiProviders.toast.deleted"), {
      description,
    })
    flushSync(onClose)
    onDeleted()
  }

  return (
    <ConfirmDialog
      open={account !== null}
      variant="destructive"
      title={t("aiProviders.card.delete")}
      message={
        names
          ? t("aiProviders.card.deleteUsed", { label: account?.label, names })
          : t("common:sidebar.deleteSessionConfirm", { label: account?.label })
      }
      confirmLabel={t("common:actions.delete")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={remove}
      onCancel={onClose}
      onError={error => {
        toast.error(t("aiProviders.toast.failedDelete"), { description: errorMessage(error) })
        onClose()
      }}
    />
  )
}
