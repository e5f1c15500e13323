import { useState } from "react"
import { useArtifactPanelStore } from "../artifact-panel-store.ts"
import { htmlPreviewUrl } from "../html-url.ts"
import type { PreviewFile } from "../preview-file.ts"
import { CrashedPreview } from "./crashed-preview.tsx"
import { GuestWebView } from "./guest-web-view.tsx"
import { useBounds } from "./use-bounds.ts"

/**
 * Shows an HTML file over the area that the Preview tab reserves for it. With another tab it is only hidden, and keeps
 * its state.
 */
export default function HtmlPreview({ file }: { file: PreviewFile }) {
  const anchor = useArtifactPanelStore(panel => panel.htmlPreviewAnchor)
  const isShown = useArtifactPanelStore(panel => panel.open && panel.tab === "preview")
  const bounds = useBounds(anchor)
  const [isLoading, setLoading] = useState(false)
  // The file whose process has ended. Another file, or a new object for this one, is loaded again.
  const [crashed, setCrashed] = useState<PreviewFile>()
  if (!htmlPreviewUrl(file)) return null

  const isVisible = isShown && anchor !== null && bounds !== undefined
  const { left = 0, top = 0, width = 0, height = 0, fullscreen = false } = bounds ?? {}
  return (
    <div
      data-testid="html-preview-host"
      aria-busy={isLoading}
      aria-hidden={!isVisible}
      inert={!isVisible}
      className="fixed bg-white"
      style={{
        left,
        top,
        width,
        height,
        zIndex: fullscreen ? 110 : 20,
        ...(!isVisible && { visibility: "hidden", pointerEvents: "none" }),
      }}
    >
      {crashed === file ? (
        <CrashedPreview onRetry={() => setCrashed(undefined)} />
      ) : (
        <GuestWebView file={file} onLoading={setLoading} onCrash={() => setCrashed(file)} />
      )}
    </div>
  )
}
