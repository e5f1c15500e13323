import { X } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { IconButton } from "../../ui/icon-button.tsx"
import { SideSheet } from "../../ui/side-sheet.tsx"
import { useUnsavedChanges } from "../../ui/use-unsaved-changes.tsx"
import { editorHandlesEscape } from "../editor/handles-escape.ts"
import type { PreviewFile } from "../preview-file.ts"
import { FilePreviewBody } from "./file-preview-body.tsx"

interface FilePreviewOverlayProps {
  /** The sheet is open while this is set. */
  file: PreviewFile | null
  readOnly?: boolean
  onClose: () => void
}

/** Shows a file in a sheet over the current page, to read or edit. */
export function FilePreviewOverlay({ file, readOnly, onClose }: FilePreviewOverlayProps) {
  const { t } = useTranslation("chat")
  const [isDirty, setDirty] = useState(false)
  const [leave, confirmDialog] = useUnsavedChanges(isDirty, () => {
    setDirty(false)
    onClose()
  })
  return (
    <SideSheet
      wide
      open={!!file}
      onClose={leave}
      handlesEscape={editorHandlesEscape}
      initialFocus={panel => panel.focus()}
      title={file?.fileName}
    >
      {file && (
        <FilePreviewBody
          file={file}
          readOnly={readOnly}
          place="sheet"
          onDirtyChange={setDirty}
          trailingHeader={<IconButton icon={X} label={t("filePreview.actions.close")} onClick={leave} />}
        />
      )}
      {confirmDialog}
    </SideSheet>
  )
}
