/*
 * Fills the place of an attached image with a square as large as the user's image card, so a
 * user's message keeps its layout when the preview arrives.
 */
import { TriangleAlert } from "lucide-react"
import { useTranslation } from "react-i18next"
import type { AttachedFile } from "../../chat-state/types.ts"
import { Spinner } from "../../ui/spinner.tsx"

/** The placeholder for an image whose preview is loading or unavailable. */
export function ImagePreviewPlaceholder({ file }: { file: AttachedFile }) {
  const { t } = useTranslation("chat")
  // Only this status shows the warning. Any other, or none at all, counts as loading and shows the
  // spinner.
  const isUnavailable = file.previewStatus === "unavailable"
  return (
    <div
      title={file.fileName}
      data-testid={isUnavailable ? "image-preview-unavailable" : "image-preview-loading"}
      className="flex size-[144px] flex-col items-center justify-center gap-2 rounded-[10px] border border-line bg-surface p-3 text-center text-[12px] text-faint"
    >
      {isUnavailable ? <TriangleAlert size={16} aria-hidden className="text-warn" /> : <Spinner />}
      {t(isUnavailable ? "imageGeneration.previewUnavailable" : "imageGeneration.previewLoading")}
    </div>
  )
}
