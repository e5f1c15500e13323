import { Image, Music, Video } from "lucide-react"
import { useTranslation } from "react-i18next"
import { allowUrl, parseWebUrl } from "./remote-content.ts"
import { shownHost } from "./shown-host.ts"

const icons = { image: Image, video: Video, audio: Music }

interface BlockedMediaProps {
  url: string
  /** If undefined, the media is taken for an image. */
  mimeType?: string
}

/**
 * A button in place of an image, video or sound whose URL an agent wrote. Loading it would send the host whatever the
 * URL contains (data exfiltration), so that is up to the user.
 */
export function BlockedMedia({ url, mimeType = "" }: BlockedMediaProps) {
  const { t } = useTranslation("chat")
  const parsed = parseWebUrl(url)
  if (!parsed) return null
  const kind = mimeType.startsWith("video/") ? "video" : mimeType.startsWith("audio/") ? "audio" : "image"
  const Icon = icons[kind]
  return (
    <button
      type="button"
      data-testid="foreign-media"
      title={parsed.href}
      onClick={() => allowUrl(url)}
      className="my-0.5 inline-flex h-[28px] max-w-full items-center gap-2 rounded-lg border border-line px-2.5 align-middle text-[13px] text-muted hover:border-line-strong hover:bg-hover hover:text-ink"
    >
      <Icon size={14} aria-hidden className="shrink-0" />
      <span className="truncate">{t(`showFrom.${kind}`, { host: shownHost(parsed) })}</span>
    </button>
  )
}
