import type { ReactNode } from "react"
import { BlockedMedia } from "../../chat-view/markdown/blocked-media.tsx"
import { useIsHeldBack } from "../../chat-view/markdown/remote-content.ts"
import type { MediaSource } from "./media-source.ts"

/** Draws what asks the address for something only once that may be. */
export function RemoteMedia({
  media: { src, mimeType, waits = false },
  children,
}: {
  media: MediaSource
  children: ReactNode
}) {
  return useIsHeldBack(src, waits) ? <BlockedMedia address={src} mimeType={mimeType} /> : children
}
