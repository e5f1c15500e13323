import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { Dialog } from "../../ui/dialog.tsx"
import type { EditedText } from "./use-edited-text.ts"

/** Somebody else, most likely an agent, wrote the file while the user edited it. */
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
