import { useCallback, useState } from "react"
import { useTranslation } from "react-i18next"
import { previewPartition, toGuestUrl } from "../../../common/web-preview.ts"
import { htmlPreviewUrl } from "../html-url.ts"
import { buildPreviewFile } from "../open-modes.ts"
import { CrashedPreview } from "./crashed-preview.tsx"

interface HtmlFrameProps {
  /**
   * An absolute path. The file can read its own folder or, if it is in the folder that was listed last, all of that.
   */
  path: string
  title: string
}

/** Shows an untrusted HTML file. Like the one in the Preview tab, it can access nothing but other files. */
export function HtmlFrame({ path, title }: HtmlFrameProps) {
  const { t } = useTranslation("chat")
  const [hasCrashed, setCrashed] = useState(false)
  const listen = useCallback((frame: HTMLIFrameElement) => {
    const onCrash = () => setCrashed(true)
    frame.addEventListener("process-gone", onCrash)
    return () => frame.removeEventListener("process-gone", onCrash)
  }, [])
  const url = htmlPreviewUrl(buildPreviewFile(path))
  if (!url) return null
  if (hasCrashed) return <CrashedPreview onRetry={() => setCrashed(false)} />
  return (
    <iframe
      // In a single frame, each URL would become an entry in the window's history.
      key={url}
      ref={listen}
      title={title || t("filePreview.html.title")}
      src={toGuestUrl(url)}
      sandbox="allow-scripts allow-forms allow-presentation allow-downloads"
      // Tells the desktop shell that this frame is meant for an untrusted HTML file.
      {...{ partition: previewPartition }}
      className="block h-full w-full border-0 bg-white [color-scheme:light]"
    />
  )
}
