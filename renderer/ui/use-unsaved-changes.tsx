import { type ReactNode, useState } from "react"
import { useTranslation } from "react-i18next"
import { ConfirmDialog } from "./confirm-dialog.tsx"

/**
 * Asks the user before unsaved changes are lost. Returns the function to leave with, and the dialog that it may open.
 * The dialog closes as soon as there is nothing left to lose.
 */
export function useUnsavedChanges(
  hasUnsavedChanges: boolean,
  close: () => void,
): [leave: () => void, dialog: ReactNode] {
  const { t } = useTranslation(["agents", "common"])
  const [isAsking, setAsking] = useState(false)
  if (isAsking && !hasUnsavedChanges) setAsking(false)
  return [
    () => (hasUnsavedChanges ? setAsking(true) : close()),
    <ConfirmDialog
      key="dialog"
      open={isAsking}
      variant="destructive"
      title={t("settingsDialog.unsavedChangesTitle")}
      message={t("settingsDialog.unsavedChangesMessage")}
      confirmLabel={t("settingsDialog.closeWithoutSaving")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={() => {
        setAsking(false)
        close()
      }}
      onCancel={() => setAsking(false)}
    />,
  ]
}
