import { type ReactNode, useState } from "react"
import { useTranslation } from "react-i18next"
import { ConfirmDialog } from "./confirm-dialog.tsx"

/**
 * For what holds changes that are not yet saved: answers how it is left, and the question that may come first. The
 * question goes away when there is nothing to lose any more.
 */
export function useUnsavedChanges(
  holdsWork: boolean,
  close: () => void,
): [leave: () => void, question: ReactNode] {
  const { t } = useTranslation(["agents", "common"])
  const [isAsking, setAsking] = useState(false)
  if (isAsking && !holdsWork) setAsking(false)
  return [
    () => (holdsWork ? setAsking(true) : close()),
    <ConfirmDialog
      key="question"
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
