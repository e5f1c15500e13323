import { AudioLines, ImageOff, Play } from "lucide-react"
import { useState } from "react"
import { useTranslation } from "react-i18next"
import { Button } from "../../../ui/button.tsx"
import { textOrDash } from "../records/cells.tsx"
import type { Charge } from "./charge.ts"
import { ChargeDownloadButton } from "./charge-download-button.tsx"
import { MediaDialog } from "./media-dialog.tsx"
import { mediaFileName, mediaKind } from "./media-urls.ts"

/** Shows the files that were generated for the charge, or else the platform's description. */
export function ChargeDetail({ charge: { url, consumptionDetail } }: { charge: Charge }) {
  const kind = url ? mediaKind(url) : undefined
  if (!url || !kind) {
    const text = textOrDash(consumptionDetail)
    return (
      <span className="line-clamp-3 text-muted" title={text}>
        {text}
      </span>
    )
  }
  if (kind !== "image") return <Recording kind={kind} url={url} />
  return (
    <span className="flex flex-wrap gap-1.5">
      {url.split(/\s*,\s*/).map(imageUrl => imageUrl && <GeneratedImage key={imageUrl} url={imageUrl} />)}
    </span>
  )
}

const onHover = "opacity-0 group-hover:opacity-100 focus-visible:opacity-100 aria-busy:opacity-100"

function GeneratedImage({ url }: { url: string }) {
  const [isBroken, setBroken] = useState(false)
  return (
    <span className="group relative flex size-[36px] items-center justify-center overflow-hidden rounded-md border border-line bg-hover text-faint">
      {isBroken ? (
        <ImageOff size={16} aria-hidden />
      ) : (
        <img
          src={url}
          alt={mediaFileName(url)}
          loading="lazy"
          onError={() => setBroken(true)}
          className="size-full object-cover"
        />
      )}
      <ChargeDownloadButton
        url={url}
        variant="outline"
        className={`absolute! inset-1 size-auto! ${onHover}`}
      />
    </span>
  )
}

function Recording({ kind, url }: { kind: "video" | "audio"; url: string }) {
  const { t } = useTranslation("dashboard")
  const [isOpen, setOpen] = useState(false)
  const open = () => setOpen(true)
  return (
    <span className="group flex items-center gap-1">
      {kind === "video" ? (
        <button
          type="button"
          aria-label={`${t("consume.video")} ${mediaFileName(url)}`}
          onClick={open}
          className="relative overflow-hidden rounded-md border border-line bg-hover"
        >
          <video src={url} muted preload="metadata" className="h-[34px] w-[60px] object-cover" />
          <span className="absolute inset-0 m-auto flex size-[18px] items-center justify-center rounded-full bg-black/55 text-white">
            <Play size={9} fill="currentColor" aria-hidden />
          </span>
        </button>
      ) : (
        <Button variant="outline" size="sm" onClick={open}>
          <AudioLines size={14} aria-hidden className="text-muted" />
          {t("consume.audioFile")}
        </Button>
      )}
      <ChargeDownloadButton url={url} className={onHover} />
      <MediaDialog kind={kind} url={url} open={isOpen} onClose={() => setOpen(false)} />
    </span>
  )
}
