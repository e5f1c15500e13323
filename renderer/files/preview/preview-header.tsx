import type { ReactNode } from "react"
import { useTranslation } from "react-i18next"
import { escapeHidden } from "../../../common/hidden-characters.ts"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { FileTypeIcon } from "../../ui/file-type-icon.tsx"
import type { PreviewFile } from "../preview-file.ts"
import type { EditedText } from "./use-edited-text.ts"

interface PreviewHeaderProps {
  file: PreviewFile
  compact?: boolean
  leading?: ReactNode
  trailing?: ReactNode
  edited?: EditedText
}

export function PreviewHeader({ file, compact = false, leading, trailing, edited }: PreviewHeaderProps) {
  const path = escapeHidden(file.filePath)
  return (
    <header
      className={cx(
        "flex shrink-0 items-center gap-2 border-line border-b",
        compact ? "h-[42px] px-[12px]" : "h-[54px] px-[16px]",
      )}
    >
      {leading}
      <FileTypeIcon {...file} className="shrink-0 text-muted" />
      <div className="min-w-0 flex-1">
        <div className={cx("truncate font-medium", compact ? "text-[13px] leading-[17px]" : "text-[14px]")}>
          {escapeHidden(file.fileName)}
        </div>
        {file.filePath !== file.fileName && (
          <div title={path} className="truncate text-[12px] leading-[15px] text-faint">
            {path}
          </div>
        )}
      </div>
      {edited?.canEdit && <SaveButtons {...edited} />}
      {trailing}
    </header>
  )
}

function SaveButtons({ isDirty, isSaving, revert, save }: EditedText) {
  const { t } = useTranslation("chat")
  const isDisabled = !isDirty || isSaving
  return (
    <>
      <Button size="sm" variant="outline" disabled={isDisabled} onClick={revert}>
        {t("filePreview.actions.revert")}
      </Button>
      <Button size="sm" disabled={isDisabled} onClick={save}>
        {t(isSaving ? "filePreview.actions.saving" : "filePreview.actions.save")}
      </Button>
    </>
  )
}
