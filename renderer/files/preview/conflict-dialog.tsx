import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { Dialog } from "../../ui/dialog.tsx"
import type { EditedText } from "./use-edited-text.ts"

/**
 * Asks which version to keep: somebody else, most likely an agent, has written the file while the user was editing it.
 */
export function ConflictDialog({
  isOvertaken,
  overwrite,
  loadNewText,
  decideLater,
}: Pick<EditedText, "isOvertaken" | "overwrite" | "loadNewText" | "decideLater">) {
  const { t } = useTranslation("chat")
  return (
    <Dialog
      open={isOvertaken}
      onClose={decideLater}
      width="sm"
      title={t("filePreview.overtaken.title")}
      description={t("filePreview.overtaken.message")}
      footer={
        <>
          <Button variant="outline" onClick={loadNewText}>
            {t("filePreview.overtaken.load")}
          </Button>
          <Button variant="danger" onClick={overwrite}>
            {t("filePreview.overtaken.overwrite")}
          </Button>
        </>
      }
    />
  )
}
