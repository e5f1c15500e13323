import { useTranslation } from "react-i18next"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import type { MaintenanceAction } from "./maintenance.ts"
import { useDreamsStore } from "./store.ts"

/** Takes something away, or makes it anew. */
export type RiskyAction = Exclude<MaintenanceAction, "backfill">

interface ConfirmMaintenanceProps {
  /** The question is open while there is one. */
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
