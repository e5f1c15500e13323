import { Image } from "lucide-react"
import { useEffect, useState } from "react"
import { hostApi } from "../../core/host/host-api.ts"
import type { AcpAttachmentAccess } from "../timeline/types.ts"

type AvailableAccess = Extract<AcpAttachmentAccess, { status: "available" }>

/** Caches thumbnails, so that an image that scrolls back into view is there immediately. */
const thumbnailCache = new WeakMap<AvailableAccess, string>()

function useThumbnail(access: AvailableAccess): string | undefined {
  const [, redraw] = useState({})
  useEffect(() => {
    if (thumbnailCache.has(access)) return
    let isCurrent = true
    const { identity: key, mimeType, target } = access
    hostApi.media
      .thumbnails({ paths: [{ attachmentFileRef: target.ref, key, mimeType }] })
      .then(thumbnails => {
        const preview = thumbnails[key]?.preview
        if (!preview) return
        thumbnailCache.set(access, preview)
        if (isCurrent) redraw({})
      })
      .catch(() => {})
    return () => {
      isCurrent = false
    }
  }, [access])
  return thumbnailCache.get(access)
}

interface UserImageProps {
  access: AvailableAccess
  name: string
  ariaLabel: string
  activate: () => void
}

/** An image that the user attached. Its name appears on hover or focus. */
export function AcpUserImageAttachment({ access, name, ariaLabel, activate }: UserImageProps) {
  const thumbnail = useThumbnail(access)
  return (
    <button
      type="button"
      aria-label={ariaLabel}
      data-testid="acp-user-image-attachment"
      onClick={activate}
      className="group relative flex h-[4.5rem] w-24 items-center justify-center overflow-hidden rounded-[10px] border border-line bg-surface"
    >
      {thumbnail ? (
        <img src={thumbnail} alt="" className="size-full object-cover dark:image-background" />
      ) : (
        <Image size={18} aria-hidden className="text-faint" />
      )}
      <span
        data-testid="acp-user-image-overlay"
        className="absolute inset-0 flex items-end bg-black/50 p-1.5 opacity-0 transition-opacity group-hover:opacity-100 group-focus-visible:opacity-100"
      >
        <span data-testid="acp-user-image-filename" className="min-w-0 truncate text-[11px] text-white">
          {name}
        </span>
      </span>
    </button>
  )
}
