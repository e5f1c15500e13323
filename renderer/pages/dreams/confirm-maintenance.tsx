import { useTranslation } from "react-i18next"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { useDreamsStore } from "./dreams-store.ts"
import type { MaintenanceAction } from "./maintenance.ts"

/** An action that removes or rebuilds something, and so needs a confirmation. */
export type RiskyAction = Exclude<MaintenanceAction, "backfill">

interface ConfirmMaintenanceProps {
  /** Null while the dialog is closed. */
  action: RiskyAction | null
  onClose: () => void
}

export function ConfirmMaintenance({ action, onClose }: ConfirmMaintenanceProps) {
  const { t } = useTranslation(["dreams", "common"])
  const maintain = useDreamsStore(dreams => dreams.maintain)
  return (
    <ConfirmDialog
      open={action !== null}
      variant={action === "resetGrounded" || action === "resetDiary" ? "destructive" : "default"}
      title={action ? t(`confirmations.${action}.title`) : ""}
      message={action ? t(`confirmations.${action}.message`) : ""}
      confirmLabel={t("common:actions.confirm")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={() => action && maintain(action).then(onClose)}
      onCancel={onClose}
    />
  )
}
