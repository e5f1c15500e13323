import { useCallback, useState } from "react"
import { useTranslation } from "react-i18next"
import { previewPartition, toGuestAddress } from "../../../common/web-preview.ts"
import { htmlPreviewUrl } from "../html-address.ts"
import { buildPreviewFile } from "../open-modes.ts"
import { CrashedPage } from "./crashed-page.tsx"

interface HtmlFrameProps {
  /** An absolute one. In the folder that was listed last the page gets all files, elsewhere those of its own. */
  path: string
  title: string
}

/** An untrusted HTML page. Like the Preview tab's it reaches nothing but files. */
export function HtmlFrame({ path, title }: HtmlFrameProps) {
  const { t } = useTranslation("chat")
  const [hasStopped, setStopped] = useState(false)
  const listen = useCallback((frame: HTMLIFrameElement) => {
    const onGone = () => setStopped(true)
    frame.addEventListener("process-gone", onGone)
    return () => frame.removeEventListener("process-gone", onGone)
  }, [])
  const url = htmlPreviewUrl(buildPreviewFile(path))
  if (!url) return null
  if (hasStopped) return <CrashedPage onRetry={() => setStopped(false)} />
  return (
    <iframe
      // The window's history would remember each address of one and the same frame.
      key={url}
      ref={listen}
      title={title || t("filePreview.html.title")}
      src={toGuestAddress(url)}
      sandbox="allow-scripts allow-forms allow-presentation allow-downloads"
      // By this the desktop shell knows that the page has made the frame for an untrusted page.
      {...{ partition: previewPartition }}
      className="block h-full w-full border-0 bg-white [color-scheme:light]"
    />
  )
}
