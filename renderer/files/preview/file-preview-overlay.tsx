import { X } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { ConfirmDialog } from "../../ui/confirm-dialog.tsx"
import { IconButton } from "../../ui/icon-button.tsx"
import { SideSheet } from "../../ui/side-sheet.tsx"
import { editorTakesEscape } from "../editor/takes-escape.ts"
import type { PreviewFile } from "../preview-file.ts"
import { FilePreviewBody } from "./file-preview-body.tsx"

interface FilePreviewOverlayProps {
  /** The sheet is open while there is one. */
  file: PreviewFile | null
  readOnly?: boolean
  onClose: () => void
}

/** A file over the page that named it, to read or to edit. */
export function FilePreviewOverlay({ file, readOnly, onClose }: FilePreviewOverlayProps) {
  const { t } = useTranslation(["chat", "agents"])
  const [isDirty, setDirty] = useState(false)
  const [isLeaving, setLeaving] = useState(false)
  const close = () => {
    setLeaving(false)
    setDirty(false)
    onClose()
  }
  const closeUnlessDirty = () => (isDirty ? setLeaving(true) : close())
  return (
    <SideSheet
      wide
      open={!!file}
      onClose={closeUnlessDirty}
      keepsEscape={editorTakesEscape}
      title={file?.fileName}
    >
      {file && (
        <FilePreviewBody
          file={file}
          readOnly={readOnly}
          place="sheet"
          onDirtyChange={setDirty}
          trailingHeader={
            <IconButton icon={X} label={t("filePreview.actions.close")} onClick={closeUnlessDirty} />
          }
        />
      )}
      <ConfirmDialog
        open={isLeaving}
        title={t("agents:settingsDialog.unsavedChangesTitle")}
        message={t("agents:settingsDialog.unsavedChangesMessage")}
        confirmLabel={t("agents:settingsDialog.closeWithoutSaving")}
        cancelLabel={t("filePreview.confirmOpen.cancel")}
        variant="destructive"
        onConfirm={close}
        onCancel={() => setLeaving(false)}
      />
    </SideSheet>
  )
}
