import { ExternalLink, Maximize2, Minimize2 } from "lucide-react"
import { useEffect, useRef } from "react"
import { createPortal } from "react-dom"
import { useTranslation } from "react-i18next"
import { announce } from "../../ui/announce.ts"
import { IconButton } from "../../ui/icon-button.tsx"
import { EmptyMessage } from "../empty-message.tsx"
import { htmlPreviewUrl } from "../html-url.ts"
import { FilePreviewBody } from "../preview/file-preview-body.tsx"
import type { PreviewFile } from "../preview-file.ts"
import { openHtmlExternally } from "./open-html.ts"
import { useFullscreen } from "./use-fullscreen.ts"

/** Shows the file that the user has selected in the chat. */
export function PreviewView({ file }: { file: PreviewFile | null }) {
  const { t } = useTranslation("chat")
  if (file) return <FocusedFile file={file} />
  return (
    <EmptyMessage title={t("artifactPanel.preview.emptyTitle")} text={t("artifactPanel.preview.emptyHint")} />
  )
}

function FocusedFile({ file }: { file: PreviewFile }) {
  const { t } = useTranslation("chat")
  const toggle = useRef<HTMLButtonElement>(null)
  const { place, layer, isFullscreen, setFullscreen } = useFullscreen(toggle)
  // The focus stays on the button in the chat, so a screen reader would say nothing.
  useEffect(() => announce(`${t("artifactPanel.tabs.preview")}: ${file.fileName}`), [file.fileName, t])
  const url = htmlPreviewUrl(file)
  const actions = (
    <>
      {url && (
        <IconButton
          small
          icon={ExternalLink}
          label={t("filePreview.actions.openHtmlExternally")}
          onClick={() => openHtmlExternally(url)}
        />
      )}
      <IconButton
        small
        ref={toggle}
        icon={isFullscreen ? Minimize2 : Maximize2}
        label={t(`filePreview.actions.${isFullscreen ? "exitFullscreen" : "enterFullscreen"}`)}
        onClick={() => setFullscreen(!isFullscreen)}
      />
    </>
  )
  return (
    <div ref={place} className="h-full">
      {createPortal(
        <FilePreviewBody file={file} mode="preview" compact={!isFullscreen} trailingHeader={actions} />,
        layer,
      )}
    </div>
  )
}
