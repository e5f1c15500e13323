import { useTranslation } from "react-i18next"
import type { SkillRecord } from "../../../common/skill-record.ts"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"

interface UninstallOwnDialogProps {
  skill: SkillRecord | null
  onClose: () => void
  onConfirm: (skill: SkillRecord) => void
}

/** Asks for a confirmation: a skill that the user or an agent has written can't be installed again. */
export function UninstallOwnDialog({ skill, onClose, onConfirm }: UninstallOwnDialogProps) {
  const { t } = useTranslation(["skills", "common"])
  return (
    <ConfirmDialog
      open={skill !== null}
      variant="destructive"
      title={t("uninstallOwn.title", { name: skill?.name })}
      message={t("uninstallOwn.message")}
      confirmLabel={t("detail.uninstall")}
      cancelLabel={t("common:actions.cancel")}
      onConfirm={() => skill && onConfirm(skill)}
      onCancel={onClose}
    />
  )
}
