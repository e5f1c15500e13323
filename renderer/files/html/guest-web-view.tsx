import i18next from "i18next"
import { useEffect, useLayoutEffect, useRef, useState } from "react"
import { toast } from "sonner"
import { previewPartition } from "../../../common/web-preview.ts"
import { hostApi } from "../../core/host/host-api.ts"
import { cx } from "../../ui/cx.ts"
import { htmlPreviewUrl } from "../html-url.ts"
import type { PreviewFile } from "../preview-file.ts"
import type { GuestElement, LoadFailedEvent } from "./guest-element.ts"

interface GuestWebViewProps {
  /** An HTML file. A new object for the same file reloads it, since the agent may have changed it. */
  file: PreviewFile
  onLoading: (isLoading: boolean) => void
  /** Called when the file's process has ended. */
  onCrash: () => void
}

/** Shows an untrusted HTML file. The main process loads it, and blocks its access to anything but its own files. */
export function GuestWebView({ file, onLoading, onCrash }: GuestWebViewProps) {
  const element = useRef<GuestElement>(null)
  const [isAttached, setAttached] = useState(false)
  /** The file that couldn't be loaded. The element still shows the previous one, and is hidden. */
  const [failed, setFailed] = useState<PreviewFile>()

  useLayoutEffect(() => {
    const guest = element.current!
    const stop = new AbortController()
    const on = (type: string, listener: (event: Event) => void) =>
      guest.addEventListener(type, listener, { signal: stop.signal })
    on("did-attach", () => {
      setAttached(true)
      onLoading(guest.isLoading())
    })
    on("did-start-loading", () => onLoading(true))
    on("did-stop-loading", () => onLoading(false))
    on("did-fail-load", event => {
      const { errorCode, isMainFrame } = event as LoadFailedEvent
      if (!isMainFrame || errorCode === -3) return
      onLoading(false)
      showFailure()
    })
    on("process-gone", () => {
      onLoading(false)
      onCrash()
    })
    return () => stop.abort()
  }, [onLoading, onCrash])

  useEffect(() => {
    const url = htmlPreviewUrl(file)
    if (!isAttached || !url) return
    let isWanted = true
    const fail = () => {
      if (!isWanted) return
      setFailed(file)
      showFailure()
    }
    hostApi.webBrowser.navigate(url).then(({ success }) => success || fail(), fail)
    return () => {
      isWanted = false
    }
  }, [file, isAttached])

  return (
    <tessro-guest
      ref={element}
      data-testid="html-preview-webview"
      src="about:blank"
      partition={previewPartition}
      className={cx("block h-full w-full", file === failed && "invisible")}
    />
  )
}

/** The element and the main process can both report the same failure, so there is only one message. */
const showFailure = () =>
  toast.error(i18next.t("chat:filePreview.errors.htmlLoadFailed"), { id: "html-preview-failure" })
