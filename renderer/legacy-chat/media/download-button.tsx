import { Download } from "lucide-react"
import { type MouseEvent, useState } from "react"
import { useTranslation } from "react-i18next"
import { Button } from "../../ui/button.tsx"
import { cx } from "../../ui/cx.ts"
import { downloadMedia } from "./download-media.ts"
import type { MediaSource } from "./media-source.ts"

export function DownloadButton({ media }: { media: MediaSource }) {
  const { t } = useTranslation("chat")
  const { isBusy, download } = useDownload(media)
  const label = t("imageGeneration.download")
  return (
    <Button variant="outline" size="icon" title={label} aria-label={label} busy={isBusy} onClick={download}>
      <Download size={14} aria-hidden />
    </Button>
  )
}

/** Appears on hover or focus of the card, which needs the class `group`. */
export function CardDownloadButton({ media, className }: { media: MediaSource; className?: string }) {
  const { t } = useTranslation("chat")
  const { isBusy, download } = useDownload(media)
  const label = t("imageGeneration.download")
  return (
    <span
      className={cx(
        "flex group-focus-within:opacity-100 group-hover:opacity-100",
        !isBusy && "opacity-0",
        className,
      )}
    >
      <Button variant="outline" size="sm" title={label} busy={isBusy} onClick={download}>
        <Download size={14} aria-hidden />
        {label}
      </Button>
    </span>
  )
}

function useDownload(media: MediaSource) {
  const [isBusy, setBusy] = useState(false)
  const download = (event: MouseEvent) => {
    // The card below the button handles clicks, too.
    event.stopPropagation()
    setBusy(true)
    downloadMedia(media)
      .catch(error => console.error("Download failed:", error))
      .finally(() => setBusy(false))
  }
  return { isBusy, download }
}
