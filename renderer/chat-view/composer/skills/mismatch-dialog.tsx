import { useTranslation } from "react-i18next"
import type { QuickAccessSkill } from "../../../../common/skill-record.ts"
import { ConfirmDialog } from "../../../ui/confirm-dialog.tsx"

interface MismatchDialogProps {
  /** The skill that a message seems to have nothing to do with, if there is one. */
  skill: QuickAccessSkill | null
  onConfirm: () => void
  onCancel: () => void
}

export function MismatchDialog({ skill, ...actions }: MismatchDialogProps) {
  const { t } = useTranslation("chat")
  return (
    <ConfirmDialog
      {...actions}
      open={skill !== null}
      title={t("composer.skillMismatchTitle")}
      message={t("composer.skillMismatchMessage", { skill: skill?.name })}
      confirmLabel={t("composer.skillMismatchConfirm")}
      cancelLabel={t("composer.skillMismatchCancel")}
    />
  )
}
